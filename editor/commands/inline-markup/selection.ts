import {EditorSelection, type EditorState, type Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {nodeAt, outward, type TextRange} from "../../syntax"
import type {TextChange} from "./render"

export const formatted = (
  state: EditorState,
  changes: readonly TextChange[],
  selection: EditorSelection,
): Transaction => state.update({changes, selection, scrollIntoView: true, userEvent: "input.format"})

/** Whether the text defines where a link like "[text][label]" leads: other programs know such links. */
function hasDefinition({doc}: EditorState, label: string): boolean {
  const definitions = doc.toString().matchAll(/^[ >]*(\[[^[\]]+\]):/gm)
  return [...definitions].some(([, defined]) => defined!.toLowerCase() === label.toLowerCase())
}

/** Whether brackets are mere text: no link, footnote, head of an alert or table of contents. */
function isBracketedText(state: EditorState, {from, to}: SyntaxNode): boolean {
  const text = state.sliceDoc(from, to)
  if (!text.endsWith("]") || /^\[(?:[[^!]|toc\])/i.test(text)) return false
  const [label] = /^\[[^[\]]+\]/.exec(state.sliceDoc(to, state.doc.lineAt(to).to)) ?? []
  return !label || !hasDefinition(state, label)
}

/** Brackets without an address show all in them as it is written. Those around new marks are escaped. */
export function withTextBrackets(state: EditorState, changes: readonly TextChange[]): TextChange[] {
  const brackets = new Set<number>()
  for (const {from, insert} of changes)
    for (const node of insert ? outward(nodeAt(state, from)) : []) {
      if (node.name !== "Link") continue
      const [opening, closing] = node.getChildren("LinkMark")
      const isWithin = closing && opening!.to <= from && closing.from >= from
      if (isWithin && isBracketedText(state, node)) brackets.add(opening!.from).add(closing.from)
    }
  // Behind a new mark in front of the closing bracket.
  return [...changes, ...Array.from(brackets, from => ({from, to: from, insert: "\\"}))]
}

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
    ({name, from, to}) =>
      from < position &&
      to > position &&
      (name === "Image" || (name === "Link" && state.sliceDoc(from, from + 2) === "[^")),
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

/** A selection that takes in the whole formula, footnote mark or the like in which it begins or ends. */
export function withWholeParts(state: EditorState, range: TextRange): TextRange {
  let {from, to} = range
  for (const end of from < to ? [from, to] : [])
    for (const node of outward(nodeAt(state, end))) {
      const isFootnote = node.name === "Link" && state.sliceDoc(node.from, node.from + 2) === "[^"
      if (!(isFootnote || indivisible.test(node.name)) || node.from >= end || node.to <= end) continue
      from = Math.min(from, node.from)
      to = Math.max(to, node.to)
    }
  return {from, to}
}
