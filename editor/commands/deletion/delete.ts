import {isolateHistory} from "@codemirror/commands"
import type {ChangeSpec, TransactionSpec} from "@codemirror/state"
import {clampCaretToContent, sourceRangeOf} from "../../syntax"
import type {CommandTarget} from "../target"

/** Backspace or Delete. */
export type Direction = -1 | 1

/** What the editor calls a change by the key. */
export const deletionEvent = (direction: Direction) => (direction < 0 ? "delete.backward" : "delete.forward")

interface Deletion {
  from: number
  to: number
  /** Text to put there instead. */
  insert?: string
  /** Where the caret goes; by default behind what was inserted. */
  caret?: number
  /** Changes behind it that belong to it. */
  further?: ChangeSpec[]
  /** An undo step of its own, never merged with typing. */
  alone?: boolean
}

/** Deletes a range as the work of Backspace or Delete. The caret ends where the visual mode shows it. */
export function deleteText(
  {state, dispatch}: CommandTarget,
  direction: Direction,
  {from, to, insert = "", caret = from + insert.length, further = [], alone = false}: Deletion,
): true {
  const spec: TransactionSpec = {
    changes: [{from, to, insert}, ...further],
    selection: {anchor: caret},
    scrollIntoView: true,
    userEvent: deletionEvent(direction),
  }
  if (alone) spec.annotations = isolateHistory.of("full")
  const transaction = state.update(spec)
  const {head} = transaction.newSelection.main
  const anchor = sourceRangeOf(state) ? head : clampCaretToContent(transaction.state, head, head - direction)
  // What filters have made of the changes stays as it is.
  const moved = {...spec, changes: transaction.changes, selection: {anchor}, filter: false}
  dispatch(anchor === head ? transaction : state.update(moved))
  return true
}
