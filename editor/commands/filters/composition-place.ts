import type {EditorView} from "@codemirror/view"
import {sourceRangeOf, visualModeFacet} from "../../syntax"
import {missingOnLine} from "./own-line"

/**
 * Puts in front of what an input method will compose on an empty line what a filter puts in front of typed text: later
 * the browser would break the composition off.
 */
export function makeRoomForComposition(view: EditorView): false {
  const {state} = view
  if (!state.facet(visualModeFacet) || state.readOnly || sourceRangeOf(state)) return false
  const {line, above, prefix} = missingOnLine(state) ?? {above: "", prefix: ""}
  if (!line || !(above || prefix)) return false
  const {head} = state.selection.main
  view.dispatch({
    changes: [
      {from: line.from, insert: above},
      {from: head, insert: prefix},
    ],
    selection: {anchor: head + above.length + prefix.length},
    userEvent: "input.type",
    filter: false,
  })
  return false
}
