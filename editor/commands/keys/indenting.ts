// Tab and its like in text, where only items can be indented.
import {closeCompletion} from "@codemirror/autocomplete"
import {insertTab} from "@codemirror/commands"
import type {EditorState} from "@codemirror/state"
import type {Command} from "@codemirror/view"
import {enclosing, sourceRangeOf} from "../../syntax"
import {dedentLine, indentListItems} from "../lists/indent"
import {firstOf} from "../target"

export const indentItems: Command = indentListItems(1)
export const outdentItems: Command = firstOf(indentListItems(-1), dedentLine)

/** Where a tab would be no text: at the edge of a formula it would end that, and in front of selected lines it wouldn't show. */
function isOutOfPlace(state: EditorState) {
  const {empty, head} = state.selection.main
  return !empty || enclosing(state, head, -1, "InlineMath") !== undefined
}

export const indentItemsOrInsertTab: Command = view => {
  closeCompletion(view)
  return indentItems(view) || (!sourceRangeOf(view.state) && isOutOfPlace(view.state)) || insertTab(view)
}
