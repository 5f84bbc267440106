// What Tab, brackets, quotes and copying do beyond themselves, which depends on the language.
import {acceptCompletion} from "@codemirror/autocomplete"
import {indentLess, insertTab} from "@codemirror/commands"
import {language} from "@codemirror/language"
import {EditorState, type Extension} from "@codemirror/state"
import {keymap} from "@codemirror/view"
import {indentCodeOrInsertTab} from "../../commands"
import {acceptFirst} from "../completions/accept-first"
import {copiedCode} from "./copied-code"

/**
 * Where three quotes close themselves, the framework takes one for all of them, and the other two stay behind the string:
 * there no quote closes itself.
 */
const closingBrackets = EditorState.languageData.of(state => {
  const grammar = state.facet(language)
  const data = grammar ? state.facet(grammar.data) : []
  const brackets = data.flatMap(({closeBrackets}) => (closeBrackets?.brackets ?? []) as string[])
  const hasLong = brackets.some(({length}) => length > 1)
  return hasLong ? [{closeBrackets: {brackets: brackets.filter(bracket => !/['"]/.test(bracket))}}] : []
})

const inCode: Extension = [
  closingBrackets,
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
export const typingAids = (id: string): Extension => (!id || id === "log" ? inText : [inCode, copiedCode(id)])
