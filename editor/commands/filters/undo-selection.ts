/*
 * Appends a selection change to a batch of transactions that holds an undo or redo. It works on
 * the state after the last of them, and returns the same array when there is nothing to move.
 */
import {EditorSelection, Transaction} from "@codemirror/state"
import {clampCaretToContent, sourceRangeOf} from "../../syntax"
import {movedCaret} from "./caret-clamp"

const isHistory = (transaction: Transaction) =>
  transaction.isUserEvent("undo") || transaction.isUserEvent("redo")

/** Moves a caret that undo or redo left where nothing shows to the text there. */
export function fixUndoSelection(transactions: readonly Transaction[]): readonly Transaction[] {
  const last = transactions.at(-1)
  if (!last || !transactions.some(isHistory)) return transactions
  const {state} = last
  if (sourceRangeOf(state)) return transactions
  // Ranges that stay put are returned as the same objects, since the comparison below goes by
  // identity.
  const ranges = state.selection.ranges.map(range => {
    if (!range.empty) return range
    const position = clampCaretToContent(state, range.head, range.head)
    return position === range.head ? range : movedCaret(range, position)
  })
  if (ranges.every((range, index) => range === state.selection.ranges[index])) return transactions
  // Kept out of the history, so that the correction doesn't become a step to undo itself.
  const correction = state.update({
    selection: EditorSelection.create(ranges, state.selection.mainIndex),
    annotations: Transaction.addToHistory.of(false),
    scrollIntoView: last.scrollIntoView,
  })
  return [...transactions, correction]
}
