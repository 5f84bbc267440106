import type {EditorState, TransactionSpec} from "@codemirror/state"
import {type CodeContext, codeContextAt, rawLineStart} from "../../../syntax"
import {hiddenSourceAround} from "../../inline-markup/hidden-source"
import {replacing} from "../../replace/selection"
import type {Slice} from "../slice"
import {inlineText, visibleText} from "./inline-text"

interface CodeText {
  plain: string
  slice: Slice
  /** Whether the slice says more than the plain text. */
  isRich: boolean
}

/** The lines of formulas without their "$$", which would end the one that they come to. */
const formulaLines = (text: string) =>
  text
    .split("$$")
    .map(part => part.replace(/^\n|\n$/g, ""))
    .filter(Boolean)
    .join("\n")

/** Whether the selection lies in what is no Markdown: code, a formula, the address of a link or the like. */
export const isInSource = (state: EditorState) =>
  codeAround(state) !== undefined || hiddenSourceAround(state, state.selection.main) !== undefined

/** The code or formula in which the selection lies. */
function codeAround(state: EditorState): CodeContext | undefined {
  const {from, to} = state.selection.main
  const code = codeContextAt(state)
  return code && from >= code.from && to <= code.to ? code : undefined
}

/** Whether a slice goes into the code there. In a line, copied lines go above it, all but plain words beside it. */
export function goesIntoCode(state: EditorState, {text, isLine}: Slice): boolean {
  const {from, to} = state.selection.main
  if (hiddenSourceAround(state, state.selection.main)) return true
  const code = codeAround(state)
  if (!code?.inline) return code !== undefined
  const isEdge = from === to && (from === code.from || to === code.to)
  const pieces = /!\[|</.test(text) ? undefined : inlineText(state, text)?.pieces
  const isWords = pieces?.every(({markup}) => !markup.length) ?? false
  return !isLine && (isWords || !isEdge)
}

/** Text as a part of a line. */
const lineOf = (text: string) => text.replace(/^\s*\n|\n\s*$/g, "").replace(/\s*\n\s*/g, " ")

/** Pastes text into code or a formula, where no Markdown is. */
export function pasteIntoCode(state: EditorState, {plain, slice, isRich}: CodeText): TransactionSpec {
  const code = codeContextAt(state)
  if (!code || code.inline) {
    const line = lineOf((isRich && visibleText(state, slice.text)) || plain)
    return code ? state.replaceSelection(line) : replacing(state, state.selection.main, line)
  }
  const lines = code.math && plain.includes("$$") ? formulaLines(plain) : plain
  const insert = lines.replaceAll("\n", `\n${code.prefix}`)
  if (!slice.isLine) return state.replaceSelection(insert)
  const from = rawLineStart(state, code.node, state.doc.lineAt(state.selection.main.head))
  return {changes: {from, insert}, selection: {anchor: from + insert.length}}
}
