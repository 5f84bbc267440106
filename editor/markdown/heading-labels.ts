/** The plain text by which a heading is found again. */
export const cleanHeadingLabel = (text: string) =>
  text
    .replace(/!\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/<[^>]+>/g, "")
    .replace(/[`*_~=]+/g, "")
    .replace(/\\([\\`*_[\]{}()#+\-.!])/g, "$1")
    .replace(/\s+/g, " ")
    .trim()

/** Emphasis and its like around a text. Underscores within a word belong to it. */
const formats = [/(\*{1,3}|~~|==)(?=\S)(.+?)(?<=\S)\1/g, /(?<!\w)(_{1,3})(?=\S)(.+?)(?<=\S)\1(?!\w)/g]

function withoutMarks(text: string): string {
  const bare = text
    .replace(/!?\[\[(?:[^\]|]*\|)?([^\]|]*)\]\]/g, "$1")
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/<\/?[a-z][^>]*>/gi, "")
  // Formats may hold others.
  const inner = formats.reduce((text, format) => text.replace(format, "$2"), bare)
  return inner === text ? inner : withoutMarks(inner)
}

/** Characters that stand for nothing in any text. */
const FIRST_PLACEHOLDER = 0xe000
/** Code, and characters that are escaped: they mark nothing. */
const literal = /(?<!`)(`+)(?!`)(.+?)(?<!`)\1(?!`)|\\([!-/:-@[-`{-~])/g

/** A heading as its reader sees it: the text without its marks. */
export function headingAsRead(markdown: string): string {
  const literals: string[] = []
  const text = markdown.replace(literal, (_, _fence, code?: string, escaped?: string) => {
    literals.push(code ?? escaped!)
    return String.fromCharCode(FIRST_PLACEHOLDER + literals.length - 1)
  })
  return withoutMarks(text)
    .replace(
      /[\ue000-\uf8ff]/g,
      character => literals[character.charCodeAt(0) - FIRST_PLACEHOLDER] ?? character,
    )
    .replace(/\s+/g, " ")
    .trim()
}

export interface HeadingPosition {
  /** Start of the heading's line. */
  offset: number
  /** Its end, before the line break. */
  caret: number
  lineIndex: number
}

/** The level and the Markdown of a heading that begins with number signs; a run of them at its end doesn't count. */
export function parseHeadingLine(line: string): {level: number; markdown: string} | undefined {
  const start = /^ {0,3}(#{1,6})[ \t]+/.exec(line)
  if (!start) return undefined
  // Step by step: an expression for both ends tries every stretch of blanks in between, again and again.
  let end = line.length
  const skipBack = (characters: string) => {
    while (end > start[0].length && characters.includes(line[end - 1]!)) end--
  }
  skipBack(" \t")
  skipBack("#")
  skipBack(" \t")
  return {level: start[1]!.length, markdown: line.slice(start[0].length, end)}
}

/** Finds a heading by its label and the number of earlier headings with the same one. */
export function findHeadingOccurrence(
  text: string,
  label: string,
  occurrence: number,
): HeadingPosition | null {
  const target = cleanHeadingLabel(label)
  if (!target) return null
  let offset = 0
  let count = 0
  for (const [lineIndex, line] of text.split("\n").entries()) {
    const content = line.replace(/\r$/, "")
    const heading = parseHeadingLine(content)
    if (heading && cleanHeadingLabel(heading.markdown) === target && count++ === occurrence)
      return {offset, caret: offset + content.length, lineIndex}
    offset += line.length + 1
  }
  return null
}

/** The run of backticks or tildes that opens a fence on this line. */
export const fenceMarkerOf = (line: string) => /^ {0,3}(`{3,}|~{3,})/.exec(line)?.[1] ?? null

const otherBlock = /^(?: {0,3}(?:>|(?:[-+*]|\d+[.)])[ \t]|#{1,6}[ \t]|`{3,}|~{3,}|<)| {4})/

/** Whether a line can be the text above a heading's underline. */
export const isPlainParagraphLine = (line: string) => line.trim() !== "" && !otherBlock.test(line)

export interface MarkdownHeading {
  /** Start of the heading's first line. */
  offset: number
  lineIndex: number
  label: string
}

/** The headings of a text with line feeds only, with those that are underlined and without those inside fences. */
export function scanMarkdownHeadings(text: string): MarkdownHeading[] {
  const headings: MarkdownHeading[] = []
  let fence: string | null = null
  /** A line that becomes a heading when the next one underlines it. */
  let pending: {offset: number; lineIndex: number; line: string} | undefined
  let offset = 0
  const add = (at: {offset: number; lineIndex: number}, markdown: string) => {
    const label = cleanHeadingLabel(markdown)
    if (label) headings.push({offset: at.offset, lineIndex: at.lineIndex, label})
  }
  for (const [lineIndex, line] of text.split("\n").entries()) {
    const own = {offset, lineIndex, line}
    offset += line.length + 1
    const marker = fenceMarkerOf(line)
    const above = pending
    pending = undefined
    if (fence) {
      if (marker?.startsWith(fence)) fence = null
    } else if (marker) fence = marker
    else if (above && /^ {0,3}(?:=+|-+)[ \t]*$/.test(line)) add(above, above.line)
    else {
      const heading = parseHeadingLine(line)
      if (heading) add(own, heading.markdown)
      else if (isPlainParagraphLine(line)) pending = own
    }
  }
  return headings
}
