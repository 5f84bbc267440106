import {type EditorState, StateField, type Text, type Transaction} from "@codemirror/state"
import {isBlankQuoteLine, textLineBeside} from "../lines"
import {continuedPrefix, readItemLine} from "../list-marker"
import {enclosing, type TextRange} from "../nodes"
import {emptyMarksOf} from "./empty-marks"
import {breakWidth} from "./hard-breaks"

/**
 * The line of a paragraph that has lost its last letter. Left so, it would part the lines above from those below; and at
 * a paragraph's end the backslash that breaks a line would be text.
 */
export function emptiedLine({changes, newDoc, newSelection, startState}: Transaction): TextRange | null {
  const line = newDoc.lineAt(newSelection.main.head)
  const before = startState.doc.lineAt(changes.invertedDesc.mapPos(line.from, -1))
  if (!isBlankQuoteLine(line.text) || isBlankQuoteLine(before.text)) return null
  const paragraph = enclosing(startState, before.to, -1, "Paragraph", "Task")
  if (!paragraph) return null
  const goesOn = paragraph.to > startState.doc.lineAt(changes.invertedDesc.mapPos(line.to, 1)).to
  if (paragraph.from >= before.from) return goesOn ? {from: line.from, to: line.to + 1} : null
  const above = newDoc.line(line.number - 1)
  return {from: above.to - (!goesOn && above.text.endsWith("\\") ? breakWidth(above.text) : 0), to: line.to}
}

/**
 * What stands between a caret at the beginning of an item and the next text in it. Left so, the item's further lines
 * would belong to it no more: blanks in front of its text would ask more indentation of them, and a blank line right
 * behind its marker would end it.
 */
function gapBehind(doc: Text, caret: number): TextRange | null {
  const line = doc.lineAt(caret)
  const item = readItemLine(line.text)
  const offset = caret - line.from
  if (!item || item.box || offset <= item.lead.length + item.marker.length || offset > item.contentStart)
    return null
  if (line.text.slice(offset).trim())
    return offset < item.contentStart ? {from: caret, to: line.from + item.contentStart} : null
  const prefix = continuedPrefix(`${item.lead}${item.marker} `)
  const next = textLineBeside(doc, line, 1)
  if (!next || next.number === line.number + 1) return null
  if (!next.text.startsWith(prefix)) return null
  // A list can stand below the marker, anything else beside it.
  return {from: caret, to: readItemLine(next.text) ? next.from - 1 : next.from + prefix.length}
}

/** The gap that a deletion has left at the caret, in a line without text or at the beginning of an item: it waits for text. */
export const deletionGapField = StateField.define<TextRange | null>({
  create: () => null,
  update(value, transaction) {
    const {docChanged, newDoc, newSelection, startState} = transaction
    const {main} = startState.selection
    const {head, empty} = newSelection.main
    const isDeletion = transaction.isUserEvent("delete") || !main.empty
    if (docChanged) return isDeletion && empty ? (emptiedLine(transaction) ?? gapBehind(newDoc, head)) : null
    return empty && main.head === head ? value : null
  },
})

export const deletionGapOf = (state: EditorState) => state.field(deletionGapField, false) ?? null

/** What at the caret only waits for text, and isn't there for any other key: marks, or the break of a line without text. */
export function waitingMarks(state: EditorState): TextRange | null {
  const gap = deletionGapOf(state)
  return emptyMarksOf(state) ?? (gap && state.sliceDoc(gap.from, gap.from + 1) === "\\" ? gap : null)
}
