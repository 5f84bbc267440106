import type {StateCommand, Transaction} from "@codemirror/state"
import {isLocked} from "../syntax"

/** What a command works on: an editor view, or a bare state with something that takes the transaction. */
export type CommandTarget = Parameters<StateCommand>[0]

/** Position of the caret where it is the only selection and the text may change. */
export function editableCaret(target: CommandTarget): number | undefined {
  const {ranges, main} = target.state.selection
  return isLocked(target.state) || ranges.length > 1 || !main.empty ? undefined : main.head
}

/** Lets a command that needs a caret act on what is left when the selection is deleted, as one change. */
export const replacingSelection =
  (command: StateCommand): StateCommand =>
  target => {
    const {state} = target
    if (state.selection.main.empty || isLocked(target.state)) return command(target)
    const deletion = state.update(state.replaceSelection(""))
    let result: Transaction | undefined
    const handled = command({state: deletion.state, dispatch: transaction => (result = transaction)})
    if (!handled || !result) return false
    target.dispatch(
      state.update({
        changes: deletion.changes.compose(result.changes),
        selection: result.newSelection,
        scrollIntoView: true,
        userEvent: "input",
      }),
    )
    return true
  }

/** Tries commands in turn until one handles the request. */
export const firstOf =
  <Target>(...commands: ((target: Target) => boolean)[]) =>
  (target: Target) =>
    commands.some(command => command(target))
