import {isolateHistory} from "@codemirror/commands"
import type {ChangeSet, ChangeSpec, StateEffect} from "@codemirror/state"
import {sourceRangeOf, visualModeFacet} from "../syntax"
import {lineStartBelow, missingGaps} from "./empty-line"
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

/**
 * Puts text into the document as the work of a key such as Enter. What is typed next is undone by itself.
 * An empty line that the caret goes to shows in the visual mode.
 */
export function insertStructure(
  target: CommandTarget,
  {from, to = from, insert, caret = from + insert.length, further = [], effects}: Insertion,
): true {
  const {state} = target
  const near = leaveFarChanges(target, further)
  const withText = (from: number, text: string, anchor: number) =>
    state.update({
      changes: [{from, to, insert: text}, ...near],
      selection: {anchor},
      effects,
      annotations: isolateHistory.of("after"),
      scrollIntoView: true,
      userEvent: "input",
    })
  const transaction = withText(from, insert, caret)
  // Where a filter changed more than was asked, the caret is at a place of its choice.
  const isAsAsked = transaction.newSelection.main.head === caret
  const isVisual = state.facet(visualModeFacet) && !sourceRangeOf(state)
  const gaps = isVisual && isAsAsked ? missingGaps(transaction.state, caret) : undefined
  if (!gaps) {
    target.dispatch(transaction)
    return true
  }
  const {above, below} = gaps
  const at = caret - from
  const lineStart = insert.slice(0, at).lastIndexOf("\n") + 1
  const start = lineStart
    ? {from, text: insert.slice(0, lineStart) + above}
    : lineStartBelow(state, from, above)
  const text = start.text + insert.slice(lineStart, at) + below + insert.slice(at)
  target.dispatch(withText(start.from, text, caret + above.length))
  return true
}
