/*
 * Builds the bindings of the source mode. Each command goes through one wrapper, which refuses it
 * in a locked state and otherwise runs it by way of withParsedText. A command that returns false
 * leaves the key to later bindings, so the order of attempts inside a command matters. The list
 * commands get false as their last argument, which turns off their visual behaviour.
 */
import {closeCompletion} from "@codemirror/autocomplete"
import {indentLess} from "@codemirror/commands"
import type {Command, KeyBinding} from "@codemirror/view"
import {isLocked} from "../../syntax"
import {hasChosenCompletion} from "../choosing"
import {continueListOnEnter} from "../lists/enter"
import {indentListItems} from "../lists/indent"
import {replacingSelection} from "../replace/selection"
import {replaceSelection} from "./enter"
import {indentSourceOrInsertTab} from "./indenting"
import {withParsedText} from "./parsed-text"

const binding = (key: string, run: Command): KeyBinding => ({
  key,
  run: view => !isLocked(view.state) && withParsedText(run)(view),
})

const breakLine: Command = view => replaceSelection(view, "  \n")

/** The keys that go on with lists and indent them, and code, in the source mode. All others are the framework's there. */
export const sourceModeKeys: readonly KeyBinding[] = [
  binding(
    "Enter",
    view =>
      !hasChosenCompletion(view.state) &&
      replacingSelection(target => continueListOnEnter(target, false))(view),
  ),
  binding("Shift-Enter", breakLine),
  binding("Mod-Enter", breakLine),
  binding("Tab", view => {
    // Its result is ignored: the line is indented whether or not a list of completions was open.
    closeCompletion(view)
    return indentListItems(1, false)(view) || indentSourceOrInsertTab(view)
  }),
  binding("Shift-Tab", view => indentListItems(-1, false)(view) || indentLess(view)),
]
