import {syntaxTreeAvailable} from "@codemirror/language"
import type {EditorState, Line} from "@codemirror/state"
import {quotePrefix, readItemLine} from "../../syntax"
import {parsedAtCaret} from "../keys/parsed-text"
import {listItemAt} from "../lists/items"
import {visualFilter} from "./visual-filter"

/** Whether an item begins on the line of a position. */
function beginsItem(state: EditorState, position: number) {
  const item = listItemAt(state, position)
  return item !== undefined && item.from >= state.doc.lineAt(position).from
}

/**
 * Right below text, an item that is empty or doesn't begin to count isn't read as one: its marker would show. Where an
 * edit leaves such an item, a blank line keeps it what it was.
 */
export const tornItemFilter = visualFilter(transaction => {
  const {startState, newDoc, newSelection, changes} = transaction
  const isEdit = ["delete", "input", "move"].some(event => transaction.isUserEvent(event))
  const isTyping = transaction.isUserEvent("input.type") && startState.selection.main.empty
  if (!transaction.docChanged || !isEdit || isTyping) return transaction
  // Beside the caret, and behind what has moved with it.
  const positions = [newSelection.main.head]
  changes.iterChangedRanges((_fromA, _toA, _from, to) => {
    if (positions.length < 20) positions.push(to)
  })
  const numbers = new Set(
    positions
      .map(position => newDoc.lineAt(position).number)
      .flatMap(number => [number - 1, number, number + 1]),
  )
  const isCandidate = (line: Line) => {
    const item = readItemLine(line.text)
    const isFirst = item && /^\D|^1[.)]$/.test(item.marker) && line.text.length > item.contentStart
    return item !== undefined && !isFirst && newDoc.line(line.number - 1).text.trim() !== ""
  }
  const wereItems = [...numbers]
    .filter(number => number > 1 && number <= newDoc.lines)
    .map(number => newDoc.line(number))
    .filter(isCandidate)
    .filter(line => beginsItem(startState, changes.invertedDesc.mapPos(line.to, -1)))
  const after = wereItems.length ? parsedAtCaret(transaction.state) : startState
  const torn = wereItems.find(line => syntaxTreeAvailable(after, line.to) && !beginsItem(after, line.to))
  if (!torn) return transaction
  const blank = {from: torn.from, insert: `${quotePrefix(torn.text).trimEnd()}\n`}
  return [transaction, {changes: blank, sequential: true}]
})
