/*
 * Follows a caret that leaves the line of a half-typed fence with a second change that closes the
 * fence, so that what stands below doesn't turn into code.
 */
import {isolateHistory} from "@codemirror/commands"
import {Transaction} from "@codemirror/state"
import {clearDraftFence, draftFence} from "../../syntax"
import {fenceAutoCloseInsertion} from "../fences/closing"
import {visualFilter} from "./visual-filter"

/** Closes the fence that is being typed when the caret leaves its line. */
export const fenceCloseOnLeaveFilter = visualFilter(transaction => {
  const {selection, startState} = transaction
  const draft =
    !startState.readOnly && !transaction.docChanged && selection ? draftFence(startState) : undefined
  if (!draft || !selection) return transaction
  const line = startState.doc.lineAt(draft.from)
  // One range outside is enough; both ends of the line still count as within it.
  if (selection.ranges.every(({from, to}) => from >= line.from && to <= line.to)) return transaction
  const closing = fenceAutoCloseInsertion(startState, line.from)
  if (!closing) return transaction
  const {from, insert} = closing
  // Clearing the draft keeps the next move from closing it again, and `isolateHistory` makes the
  // closing an undo step of its own.
  return [
    transaction,
    {
      changes: {from, insert},
      sequential: true,
      effects: clearDraftFence.of(),
      annotations: [isolateHistory.of("full"), Transaction.userEvent.of("input.format")],
    },
  ]
})
