import {type EditorState, StateField, type Text} from "@codemirror/state"
import {isBlankQuoteLine} from "../lines"
import {continuedPrefix, readItemLine} from "../list-marker"
import type {TextRange} from "../nodes"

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
  let number = line.number + 1
  while (number <= doc.lines && isBlankQuoteLine(doc.line(number).text)) number++
  if (number > doc.lines || number === line.number + 1) return null
  const next = doc.line(number)
  if (!next.text.startsWith(prefix)) return null
  // A list can stand below the marker, anything else beside it.
  return {from: caret, to: readItemLine(next.text) ? next.from - 1 : next.from + prefix.length}
}

/** The gap that a deletion has left behind the caret at the beginning of an item: it waits there for text. */
export const emptiedItemField = StateField.define<TextRange | null>({
  create: () => null,
  update(value, transaction) {
    const {docChanged, newDoc, newSelection, startState} = transaction
    const {head, empty} = newSelection.main
    const isDeletion = transaction.isUserEvent("delete") || !startState.selection.main.empty
    if (docChanged) return isDeletion && empty ? gapBehind(newDoc, head) : null
    return value?.from === head && empty ? value : null
  },
})

export const emptiedItemGap = (state: EditorState) => state.field(emptiedItemField, false) ?? null
