import {isolateHistory} from "@codemirror/commands"
import type {ChangeSet, ChangeSpec, StateEffect} from "@codemirror/state"
import {followUpsOf} from "./follow-up"
import type {CommandTarget} from "./target"

interface Insertion {
  from: number
  to?: number
  insert: string
  /** Where the caret goes; by default behind the text. */
  caret?: number
  /** Changes behind it that belong to it, in order. */
  further?: readonly ChangeSpec[]
  effects?: StateEffect<unknown>
}

/** Of many changes, as many are made with the text itself, enough for what the window shows. */
const nearby = 100
const pieceSize = 400

/** Leaves the far ones of many changes to follow; answers those to make at once. */
function leaveFarChanges(target: CommandTarget, changes: readonly ChangeSpec[]): readonly ChangeSpec[] {
  const followUps = changes.length > nearby + pieceSize ? followUpsOf(target) : undefined
  if (!followUps) return changes
  const pieces: ChangeSet[] = []
  for (let index = nearby; index < changes.length; index += pieceSize)
    pieces.push(target.state.changes(changes.slice(index, index + pieceSize)))
  followUps.add(pieces)
  return changes.slice(0, nearby)
}

/** Puts text into the document as the work of a key such as Enter. What is typed next is undone by itself. */
export function insertStructure(
  target: CommandTarget,
  {from, to = from, insert, caret = from + insert.length, further = [], effects}: Insertion,
): true {
  const {state} = target
  target.dispatch(
    state.update({
      changes: [{from, to, insert}, ...leaveFarChanges(target, further)],
      selection: {anchor: caret},
      effects,
      annotations: isolateHistory.of("after"),
      scrollIntoView: true,
      userEvent: "input",
    }),
  )
  return true
}
