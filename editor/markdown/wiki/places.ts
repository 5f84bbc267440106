import {countLeading} from "../../../packages/core"

// Finds the places of inline text in its document: the tokenizer takes the marks of quotes and lists away before.

export interface LineIndex {
  text: string
  lines: readonly string[]
  /** The offset at which a line starts; behind the last line, the text's length. */
  startOf(line: number): number
  /** The line that holds an offset. */
  lineAt(offset: number): string
}

export function lineIndex(text: string): LineIndex {
  const lines = text.split("\n")
  const starts: number[] = []
  let start = 0
  for (const {length} of lines) {
    starts.push(start)
    start += length + 1
  }
  return {
    text,
    lines,
    startOf: line => starts[line] ?? text.length,
    lineAt: offset => lines[Math.max(0, countLeading(starts, start => start <= offset) - 1)]!,
  }
}

export interface TextPlace {
  /** The block's first line up to the line behind its last one. */
  from: number
  to: number
  /** Where an offset of the inline text stands in the document. */
  positionOf(offset: number): number
}

/**
 * @param block the first line of the text's block and the one behind its last
 * @param after where the text before it on the same line ends; of cells of a table, several stand there
 */
export function textPlace(
  index: LineIndex,
  content: string,
  [first, end]: readonly [number, number],
  after = 0,
): TextPlace {
  const place = {from: index.startOf(first), to: index.startOf(end)}
  // Made when a link asks for it: most texts have none.
  let pieces: {offset: number; position: number}[] | undefined
  const locate = () => {
    let offset = 0
    return content.split("\n").map((piece, number) => {
      const line = first + number
      const blanks = piece.length - piece.trimStart().length
      const searched = number ? 0 : after - index.startOf(line)
      const column = index.lines[line]?.indexOf(piece.slice(blanks), searched) ?? -1
      const found = {offset, position: index.startOf(line) + Math.max(0, column - blanks)}
      offset += piece.length + 1
      return found
    })
  }
  return {
    ...place,
    positionOf(offset) {
      pieces ??= locate()
      const piece = pieces.findLast(candidate => candidate.offset <= offset)!
      return Math.min(piece.position + offset - piece.offset, place.to)
    },
  }
}
