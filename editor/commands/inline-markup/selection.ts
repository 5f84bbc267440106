import {EditorSelection, type EditorState, type Transaction} from "@codemirror/state"
import type {TextChange} from "./render"

export const formatted = (
  state: EditorState,
  changes: readonly TextChange[],
  selection: EditorSelection,
): Transaction => state.update({changes, selection, scrollIntoView: true, userEvent: "input.format"})

/** Makes changes to the marks in a selection, or at its ends. The same text stays selected. */
export function formatSelection(state: EditorState, changes: readonly TextChange[]): Transaction {
  const {from, to, anchor, head} = state.selection.main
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
