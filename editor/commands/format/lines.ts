import type {ChangeSpec, EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  alertHeadOf,
  closestBlockquote,
  containerPrefixLength,
  isFootnoteText,
  isHeading,
  isLiteralBlock,
  isTextBlock,
  nodeAt,
  outward,
} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {gapAbove, gapBelow} from "../paragraph-gaps"

/** The lines of a range; not the last when the range ends where that line begins. */
export function linesOf({doc}: EditorState, from: number, to: number): Line[] {
  const first = doc.lineAt(from).number
  const end = doc.lineAt(to)
  const last = from < to && end.from === to ? end.number - 1 : end.number
  return Array.from({length: last - first + 1}, (_, index) => doc.line(first + index))
}

/** The lines that hold text, or all of them when none does. */
export function filledLines(lines: Line[]): Line[] {
  const filled = lines.filter(({text}) => text.slice(containerPrefixLength(text)).trim())
  return filled.length ? filled : lines
}

/** Position of a line's own text, behind the markers of quotes and lists. */
export const textStart = ({from, text}: Line) => from + containerPrefixLength(text)

/** The marks that end the formats and links which go on from the line above, and those that begin them anew. */
export function marksAcross(state: EditorState, line: Line): {ends: ChangeSpec[]; begins: string} {
  const {from, close, open} = splitPointAt(state, textStart(line))
  return {ends: close ? [{from, insert: close}] : [], begins: open}
}

/** The blank lines that a heading needs once it is text, which would go on in what stands right beside it: by position. */
export function gapsAroundHeading(state: EditorState, line: Line): Map<number, string> {
  const gaps = new Map<number, string>()
  const heading = nodesAround(state, line).find(isHeading)
  const [above, below] = heading ? [gapAbove(state, heading), gapBelow(state, heading)] : []
  if (above) gaps.set(line.from, above)
  if (below) gaps.set(state.doc.lineAt(heading!.to).to + 1, `${below.slice(1)}\n`)
  return gaps
}

/** The nodes around the start of a line's own text, from the inside out. */
export function nodesAround(state: EditorState, line: Line): SyntaxNode[] {
  const start = textStart(line)
  return [...outward(nodeAt(state, start, start < line.to ? 1 : -1))]
}

/** The code, HTML, table, rule or properties that a line is part of, whose text is no text of its own. */
export const rawBlockOf = (state: EditorState, line: Line): SyntaxNode | undefined =>
  nodesAround(state, line).find(node => isLiteralBlock(node) || /^(?:Table|HorizontalRule)$/.test(node.name))

/** Whether a line holds nothing but the head of an alert, which is drawn above the text. */
function isAlertHead(state: EditorState, line: Line): boolean {
  const quote = closestBlockquote(nodeAt(state, textStart(line), 1))
  const head = quote && alertHeadOf(state, quote)
  return head?.isAlone === true && head.from >= line.from && head.from <= line.to
}

/** Whether a line's text can be no block of another kind. */
export const isRawLine = (state: EditorState, line: Line) =>
  rawBlockOf(state, line) !== undefined || isAlertHead(state, line)

/** Whether a line begins a footnote, which is one only with its label in front. */
export const isFootnoteLine = (state: EditorState, line: Line) =>
  nodesAround(state, line).some(
    node => isTextBlock(node) && node.from >= line.from && isFootnoteText(state, node),
  )
