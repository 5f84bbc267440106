import type {StateCommand} from "@codemirror/state"
import {isLocked} from "../syntax"

/** What a command works on: an editor view, or a bare state with something that takes the transaction. */
export type CommandTarget = Parameters<StateCommand>[0]

/** Position of the caret where it is the only selection and the text may change. */
export function editableCaret(target: CommandTarget): number | undefined {
  const {ranges, main} = target.state.selection
  return isLocked(target.state) || ranges.length > 1 || !main.empty ? undefined : main.head
}

/** Puts the caret at a position, in view. */
export function moveCaret({state, dispatch}: CommandTarget, anchor: number): true {
  dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
  return true
}

/** Tries commands in turn until one handles the request. */
export const firstOf =
  <Target>(...commands: ((target: Target) => boolean)[]) =>
  (target: Target) =>
    commands.some(command => command(target))
