import {isolateHistory} from "@codemirror/commands"
import type {ChangeSpec, StateEffect} from "@codemirror/state"
import type {CommandTarget} from "./target"

interface Insertion {
  from: number
  to?: number
  insert: string
  /** Where the caret goes; by default behind the text. */
  caret?: number
  /** Changes elsewhere that belong to it; none before `from`. */
  further?: ChangeSpec[]
  effects?: StateEffect<unknown>
}

/** Puts text into the document as the work of a key such as Enter. What is typed next is undone by itself. */
export function insertStructure(
  {state, dispatch}: CommandTarget,
  {from, to = from, insert, caret = from + insert.length, further = [], effects}: Insertion,
): true {
  dispatch(
    state.update({
      changes: [{from, to, insert}, ...further],
      selection: {anchor: caret},
      effects,
      annotations: isolateHistory.of("after"),
      scrollIntoView: true,
      userEvent: "input",
    }),
  )
  return true
}
