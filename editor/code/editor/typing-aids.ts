// What Tab, brackets, quotes and copying do beyond themselves, which depends on the language.
import {acceptCompletion} from "@codemirror/autocomplete"
import {indentLess, insertTab} from "@codemirror/commands"
import {language, syntaxTree} from "@codemirror/language"
import {EditorState, type Extension, Prec} from "@codemirror/state"
import {EditorView, keymap} from "@codemirror/view"
import {indentCodeOrInsertTab} from "../../commands"
import {typeOverClosingTag} from "../../syntax"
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

/** As far back signs are looked at, in characters. */
const farthest = 1000

/** Whether a position lies in a string or a comment, where signs stand alone. */
function isInQuoted(state: EditorState, position: number): boolean {
  const inner = syntaxTree(state).resolveInner(position, -1)
  const node = /escape/i.test(inner.name) && inner.parent ? inner.parent : inner
  if (node.from === position || !/string|char|regexp|comment/i.test(node.name)) return false
  if (node.to > position || /comment/i.test(node.name)) return true
  // One without its end reaches just to what was typed last.
  const text = state.sliceDoc(Math.max(node.from, position - farthest), position)
  return /^\w*["'`]$|[^"'`/]$/.test(text)
}

/** Languages in which an apostrophe has another meaning, too: lifetimes, types, transposed matrices, quotes of TeX. */
const apostrophes = new Set(["rust", "haskell", "ocaml", "f#", "octave", "latex", "stex", "tex"])

/** An apostrophe at the end that may begin a letter, such as '('. */
const openLetter = /(?<!'(?:\\.|[^\\']))'$/

/**
 * Whether a typed sign stands for itself. The framework would write its partner behind it, which stays there when it
 * isn't typed over.
 */
function standsAlone(state: EditorState, position: number, sign: string, id: string): boolean {
  const {from} = state.doc.lineAt(position)
  const before = state.sliceDoc(Math.max(from, position - farthest), position)
  // What is put into a string is code again: "${a}", "$(b)".
  const isInText = isInQuoted(state, position) && !before.endsWith("$")
  if (/[([{]/.test(sign)) return isInText || (apostrophes.has(id) && openLetter.test(before))
  if (!/["'`]/.test(sign) || state.sliceDoc(position, position + 1) === sign) return false
  const isEnd = before.split(sign).length % 2 === 0
  return isInText || isEnd || before.endsWith("\\") || (sign === "'" && apostrophes.has(id))
}

const loneSigns = (id: string) =>
  Prec.high(
    EditorView.inputHandler.of((view, from, to, text, insert) => {
      if (from !== to || view.composing || !standsAlone(view.state, from, text, id)) return false
      view.dispatch(insert())
      return true
    }),
  )

const inCode = (id: string): Extension => [
  closingBrackets,
  loneSigns(id),
  typeOverClosingTag,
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
