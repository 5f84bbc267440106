import {EditorSelection, Transaction} from "@codemirror/state"
import {belowFrontMatter, codeContextAt, sourceRangeOf} from "../../syntax"
import {movedCaret} from "./caret-clamp"

const isHistory = (transaction: Transaction) =>
  transaction.isUserEvent("undo") || transaction.isUserEvent("redo")

/** Moves a caret that undo or redo left on a closing fence back into the code, and one in properties below them. */
export function fixUndoSelection(transactions: readonly Transaction[]): readonly Transaction[] {
  const last = transactions.at(-1)
  if (!last || !transactions.some(isHistory)) return transactions
  const {state} = last
  const ranges = state.selection.ranges.map(range => {
    if (!range.empty) return range
    const code = codeContextAt(state, range.head) ?? codeContextAt(state, Math.max(0, range.head - 1))
    const isOnClosingFence = code?.fenced && range.head > code.to && range.head <= code.node.to
    const place = isOnClosingFence
      ? code.to
      : sourceRangeOf(state)
        ? undefined
        : belowFrontMatter(state, range.head)
    return place === undefined ? range : movedCaret(range, place)
  })
  if (ranges.every((range, index) => range === state.selection.ranges[index])) return transactions
  const correction = state.update({
    selection: EditorSelection.create(ranges, state.selection.mainIndex),
    annotations: Transaction.addToHistory.of(false),
    scrollIntoView: last.scrollIntoView,
  })
  return [...transactions, correction]
}
