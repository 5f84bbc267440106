import {EditorSelection, type EditorState, type Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isFootnoteMark, nodeAt, outward, type TextRange} from "../../syntax"
import type {TextChange} from "./render"
import {withTextBrackets} from "./text-brackets"

export const formatted = (
  state: EditorState,
  changes: readonly TextChange[],
  selection: EditorSelection,
): Transaction => state.update({changes, selection, scrollIntoView: true, userEvent: "input.format"})

/** Makes changes to the marks in a selection, or at its ends. The same text stays selected. */
export function formatSelection(state: EditorState, marks: readonly TextChange[]): Transaction {
  const {from, to, anchor, head} = state.selection.main
  const changes = withTextBrackets(state, marks)
  const changeSet = state.changes(changes)
  const start = changeSet.mapPos(from, 1)
  const end = Math.max(start, changeSet.mapPos(to, -1))
  const isForward = anchor <= head
  return formatted(
    state,
    changes,
    isForward ? EditorSelection.single(start, end) : EditorSelection.single(end, start),
  )
}

/** The picture or the mark of a footnote within which a position lies. */
const drawnAround = (state: EditorState, position: number): SyntaxNode | undefined =>
  [...outward(nodeAt(state, position))].find(
    node =>
      node.from < position && node.to > position && (node.name === "Image" || isFootnoteMark(state, node)),
  )

/** A selection that begins or ends in a picture or the mark of a footnote, and goes on beyond it, takes in all of that. */
export function withWholeDrawn(state: EditorState, range: TextRange): TextRange {
  if (range.from === range.to) return range
  const [first, last] = [drawnAround(state, range.from), drawnAround(state, range.to)]
  return first && first.from === last?.from
    ? range
    : {from: first?.from ?? range.from, to: last?.to ?? range.to}
}

/** What shows as one thing, or means one, and holds no formats. */
const indivisible = /^(?:InlineMath|Image|Autolink|URL|Emoji|Escape|Entity|HTMLTag)$/

/** Whether a position within a node is one that only all of the node can be formatted at, as in a link's address. */
function isIndivisibleAt(state: EditorState, node: SyntaxNode, position: number): boolean {
  if (node.name !== "Link") return indivisible.test(node.name)
  const [, closing, address] = node.getChildren("LinkMark")
  const isInAddress = address !== undefined && position > closing!.from
  return isInAddress || /^\[[[^]/.test(state.sliceDoc(node.from, node.from + 2))
}

/** A selection that takes in the whole formula, footnote mark, link or the like in which it begins or ends. */
export function withWholeParts(state: EditorState, range: TextRange): TextRange {
  let {from, to} = range
  for (const end of from < to ? [from, to] : [])
    for (const node of outward(nodeAt(state, end))) {
      if (node.from >= end || node.to <= end || !isIndivisibleAt(state, node, end)) continue
      from = Math.min(from, node.from)
      to = Math.max(to, node.to)
    }
  return {from, to}
}
