// Tab and its like: in text only items can be indented, in code every line.
import {closeCompletion} from "@codemirror/autocomplete"
import {indentMore, insertTab} from "@codemirror/commands"
import type {EditorState, StateCommand} from "@codemirror/state"
import type {Command} from "@codemirror/view"
import {codeAroundSelection, enclosing, sourceRangeOf} from "../../syntax"
import {runInCodeBlock} from "../fences/run-in-code"
import {dedentLine, indentListItems} from "../lists/indent"
import {isEmptyItemLine, listItemAt} from "../lists/items"
import {firstOf} from "../target"

export const indentItems: Command = indentListItems(1)
export const outdentItems: Command = firstOf(indentListItems(-1), dedentLine)

/**
 * Where a tab would be no text: at the edge of a formula it would end that, in front of selected lines it wouldn't show,
 * and in an item it looks for a level that isn't there.
 */
function isOutOfPlace(state: EditorState) {
  const {empty, head} = state.selection.main
  const isInItem = listItemAt(state, head) !== undefined || isEmptyItemLine(state.doc.lineAt(head))
  return !empty || isInItem || enclosing(state, head, -1, "InlineMath") !== undefined
}

export const indentItemsOrInsertTab: Command = view => {
  closeCompletion(view)
  return indentItems(view) || (!sourceRangeOf(view.state) && isOutOfPlace(view.state)) || insertTab(view)
}

/** Tab in code: in front of a line's text it indents the line, as the others are. */
export const indentCodeOrInsertTab: StateCommand = target => {
  const {doc, selection} = target.state
  const isBehindText = selection.ranges.every(
    ({empty, head}) => empty && doc.sliceString(doc.lineAt(head).from, head).trim(),
  )
  return isBehindText ? insertTab(target) : indentMore(target)
}

/** Tab in the source mode, outside lists. */
export const indentSourceOrInsertTab: Command = view => {
  const code = codeAroundSelection(view.state)
  return code ? runInCodeBlock(view, code, indentCodeOrInsertTab, true) : insertTab(view)
}
