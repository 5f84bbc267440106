/** Where the YAML front matter of a document stands. */
export interface FrontMatterRange {
  from: 0
  /** End of the closing line's text. */
  to: number
  bodyFrom: number
  /** Start of the closing line. */
  bodyTo: number
  /** Number of the closing line; the first line is 1. */
  endLine: number
}

/** A first line that opens front matter, without its line break. */
export const isOpeningLine = (line: string) => /^\ufeff?---[ \t]*$/.test(line)

/** A later line that closes it. */
export const isClosingLine = (line: string) => /^---[ \t]*$/.test(line)

const opening = /^\ufeff?---[ \t]*(?:\r\n|\n|\r)/
const closing = /(?<=[\r\n])---[ \t]*(?=[\r\n]|$)/g
const lineBreak = /\r\n?|\n/g

/** The front matter that a text begins with. Its line breaks may be of any kind. */
export function frontMatterRange(text: string): FrontMatterRange | undefined {
  const bodyFrom = opening.exec(text)?.[0].length
  if (!bodyFrom) return
  closing.lastIndex = bodyFrom
  const end = closing.exec(text)
  if (!end) return
  const body = text.slice(bodyFrom, end.index)
  return {
    from: 0,
    to: end.index + end[0].length,
    bodyFrom,
    bodyTo: end.index,
    endLine: 2 + (body.match(lineBreak)?.length ?? 0),
  }
}
