import {isolateHistory} from "@codemirror/commands"
import {EditorState, Transaction} from "@codemirror/state"
import {clearDraftFence, draftFence} from "../../syntax"
import type {EditingContext} from "../context"
import {fenceAutoCloseInsertion} from "../fences/closing"

/** Closes the fence that is being typed when the caret leaves its line. */
export const fenceCloseOnLeaveFilter = (editor: EditingContext) =>
  EditorState.transactionFilter.of(transaction => {
    const {selection, startState} = transaction
    if (editor.mode !== "visual" || editor.sourceRange || editor.composing || startState.readOnly)
      return transaction
    const draft = !transaction.docChanged && selection ? draftFence(startState) : undefined
    if (!draft || !selection) return transaction
    const line = startState.doc.lineAt(draft.from)
    if (selection.ranges.every(({from, to}) => from >= line.from && to <= line.to)) return transaction
    const closing = fenceAutoCloseInsertion(startState, line.from)
    if (!closing) return transaction
    const {from, insert} = closing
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
