// Tab and its like in text, where only items can be indented.
import {closeCompletion} from "@codemirror/autocomplete"
import {insertTab} from "@codemirror/commands"
import type {Command} from "@codemirror/view"
import {sourceRangeOf} from "../../syntax"
import {dedentLine, indentListItems} from "../lists/indent"
import {firstOf} from "../target"

export const indentItems: Command = indentListItems(1)
export const outdentItems: Command = firstOf(indentListItems(-1), dedentLine)

/** Blanks in front of selected lines wouldn't show, and with a few more of them headings and quotes were none. */
export const indentItemsOrInsertTab: Command = view => {
  closeCompletion(view)
  const isTextSelected = !view.state.selection.main.empty && !sourceRangeOf(view.state)
  return indentItems(view) || isTextSelected || insertTab(view)
}
