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
