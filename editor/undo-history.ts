import {history} from "@codemirror/commands"
import {EditorSelection, EditorState, type Extension, type Transaction} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {lineSeparatorHistory} from "./syntax/raw-text"

export const isHistory = (transaction: Transaction) =>
  transaction.isUserEvent("undo") || transaction.isUserEvent("redo")

/** What undo or redo changes, if the caret goes elsewhere with it: a box that was ticked, a block that was dragged. */
export function changeAwayFromCaret({changes, newDoc, newSelection}: Transaction) {
  const {from, to} = newSelection.main
  const start = newDoc.lineAt(from).from
  const end = newDoc.lineAt(to).to
  let isAtCaret = false
  let change: {from: number; to: number} | undefined
  changes.iterChangedRanges((_fromA, _toA, fromB, toB) => {
    isAtCaret ||= fromB <= end && toB >= start
    // What was moved shows where it is now.
    if (!change || change.from === change.to) change = {from: fromB, to: toB}
  })
  return isAtCaret ? undefined : change
}

const showChange = EditorState.transactionExtender.of(transaction => {
  const change = isHistory(transaction) && changeAwayFromCaret(transaction)
  if (!change) return null
  return {effects: EditorView.scrollIntoView(EditorSelection.range(change.to, change.from), {yMargin: 0})}
})

/** Hours of writing can be taken back, with the file's own line breaks. */
export const undoHistory: Extension = [history({minDepth: 10_000}), lineSeparatorHistory, showChange]
