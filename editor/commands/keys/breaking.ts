// Keys that break lines and paragraphs.
import {insertNewlineAndIndent} from "@codemirror/commands"
import type {Transaction} from "@codemirror/state"
import type {Command} from "@codemirror/view"
import {clampCaretToContent} from "../../syntax"
import {continueListOnEnter} from "../lists/enter"
import {replacingSelection} from "../replace/selection"
import {firstOf} from "../target"
import {inCode, leaveCode} from "./code"
import {replaceSelection, visualEnter, visualShiftEnter} from "./enter"
import {editRule} from "./rules"

/** Enter in text, lists and code; where a block shows as source, a plain new line. */
export const breakParagraph: Command = firstOf(
  editRule("Enter"),
  visualEnter,
  replacingSelection(continueListOnEnter),
  insertNewlineAndIndent,
)

export const breakLine: Command = firstOf(editRule("Shift-Enter"), visualShiftEnter, view =>
  replaceSelection(view, "  \n"),
)

/** From code, on to a new paragraph below it. */
export const leaveCodeOrBreakLine: Command = firstOf(inCode(leaveCode), breakLine)

/** Enter after which the caret is where it was. */
export const breakBehindCaret: Command = view => {
  const {state} = view
  let made: Transaction | undefined
  const target = {
    state,
    dispatch: (transaction: Transaction) => {
      made = transaction
    },
  }
  firstOf(visualEnter, replacingSelection(continueListOnEnter), insertNewlineAndIndent)(target)
  if (!made) return false
  const {changes, effects, state: broken} = made
  const head = changes.mapPos(state.selection.main.from, -1)
  const selection = {anchor: clampCaretToContent(broken, head, head)}
  view.dispatch(state.update({changes, effects, selection, filter: false, userEvent: "input"}))
  return true
}
