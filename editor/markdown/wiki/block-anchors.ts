import type {Token} from "../tokens"
import type {LineIndex} from "./places"

/** A block with a name: its last line ends in "^name", or that stands alone below it. */
export interface BlockAnchor {
  id: string
  from: number
  /** The end of the line that names it. */
  to: number
  /** The name occurs more than once in the text. */
  conflict: boolean
}

const name = /(?<=^|\s)\^([a-z\d-]+)\s*$/i
const literalBlocks = new Set(["fence", "code_block", "html_block"])
const headingLine = /^\s*#{1,6}\s/
const itemLine = /^\s*(?:[-*+]|\d+[.)])\s/

/** Answers the first line of the block to which a line belongs. */
function blockStarts(lines: readonly string[]) {
  const starts: number[] = []
  for (const [line, text] of lines.entries()) {
    const above = lines[line - 1]
    const begins = !above?.trim() || headingLine.test(above) || itemLine.test(text)
    starts.push(begins ? line : starts[line - 1]!)
  }
  return starts
}

export function blockAnchors({text, lines, startOf}: LineIndex, tokens: readonly Token[]): BlockAnchor[] {
  // Quick to tell for most notes.
  if (!text.includes("^")) return []
  const named = lines.flatMap((content, line) => {
    const match = content.includes("^") && name.exec(content)
    return match ? [{line, id: match[1]!, isAlone: !content.slice(0, match.index).trim()}] : []
  })
  if (!named.length) return []

  const literals = new Set<number>()
  for (const {type, map} of tokens)
    if (map && literalBlocks.has(type)) for (let line = map[0]; line < map[1]; line++) literals.add(line)
  const starts = blockStarts(lines)
  const anchors: BlockAnchor[] = []
  const seen = new Map<string, BlockAnchor>()
  let lastText = -1
  let at = 0
  for (const {line, id, isAlone} of named) {
    for (; at < line; at++) if (lines[at]!.trim()) lastText = at
    const last = isAlone ? lastText : line
    if (literals.has(line) || last < 0) continue
    const anchor = {
      id,
      from: startOf(starts[last]!),
      to: startOf(line) + lines[line]!.length,
      conflict: false,
    }
    const first = seen.get(id)
    if (first) first.conflict = anchor.conflict = true
    else seen.set(id, anchor)
    anchors.push(anchor)
  }
  return anchors
}
