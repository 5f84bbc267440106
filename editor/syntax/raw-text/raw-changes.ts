import type {Transaction} from "@codemirror/state"
import type {DocumentChange} from "../../../packages/core/documents"
import {rawTextField} from "./raw-text-field"

/**
 * What a transaction changes in the file's text: ascending, in offsets of the text before. Applied last first they
 * make the old file text the new one exactly.
 */
export function rawChanges({startState, state, changes}: Transaction): DocumentChange[] {
  const before = startState.field(rawTextField)
  const after = state.field(rawTextField)
  const list: DocumentChange[] = []
  changes.iterChanges((fromA, toA, fromB, toB) => {
    // A lone CR in front of the change may have become CR LF, or the other way round.
    const breaks = fromB > 0 && [before.slice(fromA - 1, fromA), after.slice(fromB - 1, fromB)].join(" ")
    list.push({
      from: before.rawOffset(fromA) - (breaks === "\r\n \r" ? 1 : 0),
      to: before.rawOffset(toA),
      insert: (breaks === "\r \r\n" ? "\n" : "") + after.slice(fromB, toB),
    })
  })
  return list
}
