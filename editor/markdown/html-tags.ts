import {type ScanBudget, scanBudget} from "./scan-budget"

export interface HtmlTag {
  /** In lower case. */
  name: string
  /** The offset after ">". */
  end: number
  closing: boolean
  /** It ends in "/>", or its element never has content. */
  selfClosing: boolean
}

/** An address such as "<http://a.org>" is none. */
const tagStart = /<(\/?)([a-z][\w-]*(?::[\w-]+)*)(?=[\s/>])/iy
const tagEnd = /["'>]/g
const emptyElements = new Set(["br", "img", "hr", "wbr", "input", "source"])

/** Offset of the ">" that ends a tag, or -1. One inside quotes doesn't. */
function closingBracket(text: string, from: number): number {
  tagEnd.lastIndex = from
  for (let found = tagEnd.exec(text); found; found = tagEnd.exec(text)) {
    if (found[0] === ">") return found.index
    const quoteEnd = text.indexOf(found[0], found.index + 1)
    if (quoteEnd < 0) return -1
    tagEnd.lastIndex = quoteEnd + 1
  }
  return -1
}

/** The HTML tag that begins exactly at the offset. */
export function readHtmlTag(text: string, offset: number, budget?: ScanBudget): HtmlTag | undefined {
  if (text[offset] !== "<") return
  tagStart.lastIndex = offset
  const start = tagStart.exec(text)
  if (!start) return
  const bracket = closingBracket(text, offset + start[0].length)
  if (bracket < 0) {
    if (budget) budget.characters -= text.length - offset
    return
  }
  const name = start[2]!.toLowerCase()
  return {
    name,
    end: bracket + 1,
    closing: start[1] === "/",
    selfClosing: text[bracket - 1] === "/" || emptyElements.has(name),
  }
}

/** The offset after the code span that begins with the backticks at the offset; after them when none closes it. */
export function skipCodeSpan(text: string, offset: number): number {
  const runEnd = (at: number) => {
    while (text[at] === "`") at++
    return at
  }
  const bodyFrom = runEnd(offset)
  for (let start = text.indexOf("`", bodyFrom); start >= 0; ) {
    const end = runEnd(start)
    if (end - start === bodyFrom - offset) return end
    start = text.indexOf("`", end)
  }
  return bodyFrom
}

/** The offset after the balanced element that begins at the offset, or -1. */
export function findHtmlElementEnd(text: string, offset: number): number {
  const budget = scanBudget(text.length)
  const first = readHtmlTag(text, offset)
  if (!first || first.closing) return -1
  if (first.selfClosing) return first.end
  const open = [first.name]
  let at = first.end
  while (at < text.length && budget.characters > 0) {
    const character = text[at]
    if (character === "\\") at += 2
    else if (character === "`") at = skipCodeSpan(text, at)
    else {
      const tag = readHtmlTag(text, at, budget)
      at = tag?.end ?? at + 1
      if (tag?.closing) {
        if (open.pop() !== tag.name) return -1
        if (!open.length) return at
      } else if (tag && !tag.selfClosing) open.push(tag.name)
    }
  }
  return -1
}

/** Where all balanced elements of a text end, by where they begin. Reads the text once, however deep they are. */
export function htmlElementEnds(text: string): Map<number, number> {
  const ends = new Map<number, number>()
  const budget = scanBudget(text.length)
  let open: {name: string; from: number}[] = []
  for (let at = 0; at < text.length && budget.characters > 0; ) {
    const character = text[at]
    if (character === "\\") at += 2
    else if (character === "`") at = skipCodeSpan(text, at)
    else {
      const from = at
      const tag = readHtmlTag(text, from, budget)
      at = tag?.end ?? from + 1
      if (tag?.selfClosing) ends.set(from, tag.end)
      else if (tag && !tag.closing) open.push({name: tag.name, from})
      else if (tag) {
        const start = open.pop()
        // A tag that closes another element than the innermost leaves all around it without an end.
        if (start?.name === tag.name) ends.set(start.from, tag.end)
        else open = []
      }
    }
  }
  return ends
}

const imageFrame = /^<(?:img|div|p|figure|center)[\t />]/i
const image = /<img[\t />]/i

/** Whether a line is exactly one HTML element that shows a picture. */
export const isStandaloneHtmlImage = (line: string) =>
  imageFrame.test(line) && image.test(line) && findHtmlElementEnd(line, 0) === line.trimEnd().length

/** Elements that are nothing but their content. */
const plainElements =
  "a|article|aside|center|details|div|figure|font|footer|header|main|p|picture|section|span|strong|sub|sup"
const pieceWithoutText = new RegExp(
  String.raw`\s+|<!--[\s\S]*?(?:-->|$)|<\?[\s\S]*?(?:\?>|$)|<br\s*/?>|</[a-z][\w-]*\s*>|<(?:${plainElements})(?=[\s>])(?:"[^"]*"|'[^']*'|[^"'>])*>`,
  "iy",
)

/**
 * The tags of HTML that shows nothing by itself, as it only begins or ends an element around other blocks, or names a
 * place. Answers nothing for any other.
 */
export function tagsWithoutText(html: string): {from: number; to: number}[] | undefined {
  const tags = []
  for (let from = 0; from < html.length; from = pieceWithoutText.lastIndex) {
    pieceWithoutText.lastIndex = from
    const piece = pieceWithoutText.exec(html)?.[0]
    if (!piece) return
    if (/^<[^!]/.test(piece)) tags.push({from, to: from + piece.length})
  }
  return tags
}
