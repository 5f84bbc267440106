// What the visual mode puts on the clipboard: always Markdown source.
import type {ChangeSet, EditorState, Text, Transaction, TransactionSpec} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {codeBodyDocument, codeContextAt, emptyMarksOf, isLocked, type TextRange} from "../../syntax"
import {lineAround} from "../deletion/whole-lines"
import {parseAtCaret} from "../keys/parsed-text"
import {replacing} from "../replace/selection"
import {type Slice, selectedSlice} from "./selected-source"

interface Copied {
  /** What other programs get. */
  plain: string
  slice: Slice
  /** The text that it was selected in. */
  doc: Text
  range: TextRange
  /** What brings a cut text back to where it was: the text without it, the caret there, and the changes. */
  cut?: {doc: Text; caret: number; changes: ChangeSet}
}

/** Of any editor on the page. */
let last: Copied | undefined

/** What was copied here last, if that is what is pasted now. */
export const copiedHere = (plain: string) => (last?.plain === plain ? last : undefined)

/** The selected code without what its quote or list puts before each line; nothing for other selections. */
function selectedCode(state: EditorState): string | undefined {
  const {from, to, empty} = state.selection.main
  const code = codeContextAt(state)
  if (empty || !code?.prefix || from < code.bodyFrom || to > code.to) return
  const body = codeBodyDocument(state, code)
  return body.doc.sliceString(body.local(from), body.local(to))
}

const select = (state: EditorState, {from, to}: TextRange) =>
  state.update({selection: {anchor: from, head: to}, filter: false}).state

/** Text in one formatting is copied without its marks for other programs. */
function plainText(state: EditorState, slice: Slice): string {
  const {from, to} = state.selection.main
  const text = state.sliceDoc(from, to)
  return slice.openStart && slice.text.includes(text) && !text.includes("\n") ? text : slice.text
}

/** The Markdown of the selection. */
export const copyMarkdownSource = (state: EditorState) => selectedCode(state) ?? selectedSlice(state).text

/** Remembers what is selected, or the caret's line with its end, for pasting. Answers what goes on the clipboard. */
export function copySelection(state: EditorState) {
  const {main} = state.selection
  const selected = main.empty ? select(state, lineAround(state, main.head)) : state
  const code = selectedCode(selected)
  const slice = selectedSlice(selected)
  const {from, to} = selected.selection.main
  last = {plain: code ?? plainText(selected, slice), slice, doc: state.doc, range: {from, to}}
  return {plain: last.plain, markdown: code === undefined ? slice.text : undefined}
}

/** Takes away what was copied just now. */
export function cutCopied(state: EditorState): Transaction {
  const {range, doc} = last!
  const transaction = state.update(replacing(state, range), {userEvent: "delete.cut"})
  const caret = transaction.newSelection.main.head
  last!.cut = {doc: transaction.newDoc, caret, changes: transaction.changes.invert(doc)}
  return transaction
}

/** Elements that have a clipboard of their own. */
const ownClipboard = "input, textarea, select, .qz-cell-input, [data-qz-editor-ui]"

/** Marks that wait for text at the caret are no part of its line. */
export const withoutEmptyMarks = (state: EditorState): TransactionSpec | undefined => {
  const marks = emptyMarksOf(state)
  return marks && !isLocked(state) ? {changes: marks, userEvent: "input.format"} : undefined
}

/** Handles copy and cut in the visual mode. */
export function writeMarkdownClipboard(event: ClipboardEvent, view: EditorView, cut = false): boolean {
  const {clipboardData} = event
  if (!clipboardData || view.root.activeElement?.closest(ownClipboard)) return false
  if (view.state.selection.ranges.length > 1) return false
  event.preventDefault()
  const tidied = withoutEmptyMarks(view.state)
  if (tidied) view.dispatch(tidied)
  parseAtCaret(view)
  const {plain, markdown} = copySelection(view.state)
  clipboardData.setData("text/plain", plain)
  if (markdown !== undefined) clipboardData.setData("text/markdown", markdown)
  if (cut && !isLocked(view.state)) view.dispatch(cutCopied(view.state))
  return true
}
