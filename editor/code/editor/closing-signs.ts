// Brackets, quotes and tags that close themselves. Who types a text whole gets just that: nothing stays behind it.
import {language, syntaxTree} from "@codemirror/language"
import {EditorState, type Extension, Prec, type TransactionSpec} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {typeOverClosingTag} from "../../syntax"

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

const openingOf: Record<string, string> = {")": "(", "]": "[", "}": "{"}

/** Longer texts, in characters, would take too long to count their brackets. */
const longest = 1_000_000

/**
 * What a bracket that is typed on an empty line takes the place of: the one on the next line, which came with the opening
 * one. Answers the change that leads behind that.
 */
function closingBelow({doc}: EditorState, position: number, sign: string): TransactionSpec | undefined {
  const opening = openingOf[sign]
  const line = doc.lineAt(position)
  if (!opening || line.text.trim() || line.number === doc.lines || doc.length > longest) return
  const below = doc.line(line.number + 1)
  const indentation = /^\s*/.exec(below.text)![0].length
  if (below.text[indentation] !== sign) return
  const text = doc.toString()
  // One is missing.
  if (text.split(opening).length > text.split(sign).length) return
  return {
    changes: {from: line.from, to: below.from},
    selection: {anchor: line.from + indentation + 1},
    scrollIntoView: true,
    userEvent: "input.type",
  }
}

const typedSigns = (id: string) =>
  EditorView.inputHandler.of((view, from, to, text, insert) => {
    const {state} = view
    if (from !== to || view.composing || state.readOnly || state.selection.ranges.length > 1) return false
    const change = standsAlone(state, from, text, id) ? insert() : closingBelow(state, from, text)
    if (change) view.dispatch(change)
    return change !== undefined
  })

/** @param id of the language */
export const closingSigns = (id: string): Extension => [
  closingBrackets,
  // In front of the framework's own.
  Prec.high([typedSigns(id), typeOverClosingTag]),
]
