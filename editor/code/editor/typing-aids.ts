// What Tab, brackets and quotes do beyond themselves, which depends on the language.
import {acceptCompletion} from "@codemirror/autocomplete"
import {indentLess, indentMore, insertTab} from "@codemirror/commands"
import {language} from "@codemirror/language"
import {EditorState, type Extension} from "@codemirror/state"
import {type Command, keymap} from "@codemirror/view"
import {acceptFirst} from "../completions/accept-first"

/** Indents the line in front of its text. */
const indentOrInsertTab: Command = view => {
  const {doc, selection} = view.state
  const isBehindText = selection.ranges.every(
    ({empty, head}) => empty && doc.sliceString(doc.lineAt(head).from, head).trim(),
  )
  return isBehindText ? insertTab(view) : indentMore(view)
}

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
    {key: "Tab", run: indentOrInsertTab, shift: indentLess},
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
export const typingAids = (id: string): Extension => (!id || id === "log" ? inText : inCode)
