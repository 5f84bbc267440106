// What typing, Tab and copying do beyond themselves, which depends on the language.
import {acceptCompletion} from "@codemirror/autocomplete"
import {indentLess, insertTab} from "@codemirror/commands"
import {EditorState, type Extension} from "@codemirror/state"
import {keymap} from "@codemirror/view"
import {indentCodeOrInsertTab} from "../../commands"
import {acceptFirst} from "../completions/accept-first"
import {closingSigns} from "./closing-signs"
import {copiedCode} from "./copied-code"

const inCode = (id: string): Extension => [
  closingSigns(id),
  copiedCode(id),
  keymap.of([
    {key: "Tab", run: acceptFirst},
    {key: "Tab", run: indentCodeOrInsertTab, shift: indentLess},
  ]),
]

/** Words stay as they are typed, "the '90s" too, and Tab parts columns. */
const inText: Extension = [
  EditorState.languageData.of(() => [{closeBrackets: {brackets: []}}]),
  keymap.of([
    {key: "Tab", run: acceptCompletion},
    {key: "Tab", run: insertTab, shift: indentLess},
  ]),
]

/** @param id of the language; empty for a plain text */
export const typingAids = (id: string): Extension => (!id || id === "log" ? inText : inCode(id))
