// What the visual mode puts on the clipboard: always Markdown source.
import type {ChangeSet, EditorState, Text, Transaction, TransactionSpec} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {
  cellsWithin,
  clampCaretToContent,
  codeBodyDocument,
  codeContextAt,
  emptyMarksOf,
  enclosing,
  isLocked,
  lineTextStart,
  readItemLine,
  type TextRange,
  tableAround,
} from "../../syntax"
import {deleteLines, linesAround} from "../deletion/whole-lines"
import {parseAtCaret} from "../keys/parsed-text"
import {leavesWithin, positionIn, selectedLeaves, tableCells} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {partOf} from "../replace/text"
import {lineAround} from "./copied-line"
import {caretBehind} from "./pasting/caret-behind"
import {shownPiece, withoutMark} from "./pasting/inline-text"
import {selectedSlice} from "./selected-source"
import {type Slice, sliceOfCode, writeSlice} from "./slice"

export interface Copied {
  /** What other programs get. */
  plain: string
  slice: Slice
  /** The text that it was selected in. */
  doc: Text
  range: TextRange
  /** Behind the last letter of the range, where one writes on. */
  end: number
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
  if (empty || !code || code.inline || from < code.bodyFrom || to > code.to) return
  const body = codeBodyDocument(state, code)
  return body.doc.sliceString(body.local(from), body.local(to))
}

/** The same as Markdown. */
function codeSlice(state: EditorState, text: string, isLine = false): Slice | undefined {
  const code = codeContextAt(state)
  if (!code?.fenced || code.math || !text.trim()) return
  const slice = sliceOfCode(text, code.language)
  return isLine ? {...slice, text: `${slice.text}\n`, isLine, isBlockText: false} : slice
}

/** Words of one formatting are copied without its marks for other programs, unless all of these are selected. */
function plainWords(state: EditorState): string | undefined {
  const {from, to} = state.selection.main
  const [leaf, next] = leavesWithin(state, {from, to})
  if (next || leaf?.kind !== "text" || from < leaf.from || to > leaf.to) return
  const {source, pieces} = partOf(state, leaf, from, to)
  const [piece, other] = pieces
  const outer = piece?.markup[0]
  const isWhole = outer && outer.from >= from && outer.to <= to
  if (other || !piece || isWhole || source.includes("\n")) return
  // All of a block's text may go to where Markdown is read.
  const isAll = from === leaf.from && to === leaf.to
  return isAll ? source.slice(piece.from, piece.to) : shownPiece(source, piece)
}

/** Behind what is selected last, where one writes on. */
function endOfText(state: EditorState): number {
  const {from, to} = state.selection.main
  const last = leavesWithin(state, {from, to}).findLast(leaf => leaf.from < to && leaf.to > from)
  if (!last) return clampCaretToContent(state, to, to)
  if (last.kind !== "text" && to >= last.end) return caretBehind(state, last.end)
  if (last.kind === "table") {
    const cells = cellsWithin(tableCells(state, last.node!)!, {from, to})
    return cells.at(-1)?.at(-1)?.to ?? to
  }
  return positionIn(state, last, to)
}

/** The Markdown of the selection. */
export const copyMarkdownSource = (state: EditorState) => selectedCode(state) ?? selectedSlice(state).text

/** Markdown for other programs: the mark of a line break is nothing without the next line, unless it is code. */
const plainLines = (state: EditorState, text: string) =>
  codeContextAt(state) ? text : text.replace(/(?:\\| {2,})\n$/, "\n")

/** What is selected, for other programs and for notes. */
export function selectedContent(state: EditorState): Pick<Copied, "plain" | "slice"> {
  const code = selectedCode(state)
  const slice = (code && codeSlice(state, code)) || selectedSlice(state)
  // Elsewhere the text of a heading or quote is wanted without its marks.
  const {text} =
    slice.isBlockText && !readItemLine(slice.text.split("\n", 1)[0]!) ? withoutMark(slice) : slice
  return {plain: code ?? plainWords(state) ?? plainLines(state, text), slice}
}

function copyRange(state: EditorState): Copied {
  const {from, to} = state.selection.main
  return {...selectedContent(state), doc: state.doc, range: {from, to}, end: endOfText(state)}
}

/** In quotes and lists a table shows as it is written, and its rows are no lines for other places. */
function rowAround({doc, selection}: EditorState, {from, to}: SyntaxNode) {
  const line = doc.lineAt(selection.main.head)
  return {anchor: Math.max(from, line.from), head: Math.min(to, line.to)}
}

/** Remembers what is selected, or the caret's line, for pasting. */
export function copySelection(state: EditorState): Copied {
  const {doc, selection} = state
  const {empty, head} = selection.main
  const table = enclosing(state, head, -1, "Table")
  if (!empty) last = copyRange(state)
  else if (table && !tableAround(state, head))
    last = copyRange(state.update({selection: rowAround(state, table), filter: false}).state)
  else {
    const line = lineAround(state)
    const {text} = line.slice
    last = {...line, plain: plainLines(state, text), slice: codeSlice(state, text, true) ?? line.slice, doc}
  }
  return last
}

/** What goes with the selected text: several whole items, and quotes, take their marks along. */
export function rangeToCut(state: EditorState, {slice, range}: Pick<Copied, "slice" | "range">): TextRange {
  const {isLine, isBlockText, openStart, openEnd, text} = slice
  // Behind text, a selection takes none of that line.
  const isBehindText = range.from > lineTextStart(state, range.from)
  // An empty row is no part of the text, but its table would go with the marks.
  const isTable = tableAround(state, range.from) !== undefined
  const isOther =
    isLine || isBlockText || openStart || openEnd || isBehindText || isTable || text.endsWith("\n")
  const hasMarks = /^>/.test(text) || readItemLine(text.split("\n", 1)[0]!)
  if (isOther || !hasMarks) return range
  // All of a block's code is selected without its closing fence.
  const last = selectedLeaves(state, range).at(-1)
  return linesAround(state, range.from, last && range.to >= last.to ? last.end : range.to)
}

/** Takes away what was copied just now. */
export function cutCopied(state: EditorState): Transaction {
  const {doc} = last!
  const transaction = state.update(replacing(state, rangeToCut(state, last!)), {userEvent: "delete.cut"})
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
  // A line without text leaves what was copied before.
  if (view.state.selection.main.empty && !lineAround(view.state).slice.text.trim()) {
    if (cut) deleteLines(view)
    return true
  }
  const {plain, slice} = copySelection(view.state)
  clipboardData.setData("text/plain", plain)
  writeSlice(clipboardData, slice)
  if (cut && !isLocked(view.state)) view.dispatch(cutCopied(view.state))
  return true
}
