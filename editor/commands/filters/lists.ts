import {syntaxTreeAvailable} from "@codemirror/language"
import type {EditorState, Line, Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  adjacentSibling,
  isList,
  isListItem,
  lineNumberAt,
  nodeAt,
  outward,
  quoteDepthOf,
  quotePrefix,
  readItemLine,
} from "../../syntax"
import {parsedAtCaret} from "../keys/parsed-text"
import {isSplitByGap, listItemAt} from "../lists/items"
import {itemNumber, ListChanges} from "../lists/numbering"
import {insertedAtCaret, isTextEdit, visualFilter} from "./visual-filter"

/** The number of the first item in the list where an item stood before an edit; nothing if it didn't count on. */
function countedOnFrom({startState, changes}: Transaction, item: SyntaxNode): number | undefined {
  const textStart = Math.min(item.firstChild!.to + 1, changes.newLength)
  const old = listItemAt(startState, changes.invertedDesc.mapPos(textStart, 1))
  const above = old && adjacentSibling(old, -1)
  if (!old || !isListItem(above)) return
  const isNext = itemNumber(startState, old)?.value === (itemNumber(startState, above)?.value ?? NaN) + 1
  return isNext ? itemNumber(startState, old.parent!.firstChild!)?.value : undefined
}

/** New numbers for the items that counted on from deleted ones, in all lists around a position. */
function newNumbers(transaction: Transaction, state: EditorState, position: number) {
  const line = state.doc.lineAt(position)
  const changes = new ListChanges(state, true, quoteDepthOf(quotePrefix(line.text)))
  for (const list of outward(nodeAt(state, line.to, -1))) {
    if (!isList(list)) continue
    const items = list.getChildren("ListItem")
    const first = items.findIndex(({from}) => from >= line.from)
    let above = items[first - 1]
    let last = above && itemNumber(state, above)?.value
    for (const [index, item] of first < 0 ? [] : items.slice(first).entries()) {
      const number = itemNumber(state, item)
      if (!number || (above && isSplitByGap(state, true, above, item))) break
      const start = countedOnFrom(transaction, item)
      const value = start === undefined ? number.value : last === undefined ? start : last + 1
      // Only the first one can have stood here before.
      if (value === number.value && index > 0) break
      changes.setNumber(item, value, number)
      above = item
      last = value
    }
  }
  return changes.changes
}

const itemMarker = /\d[.)]/

/** Numbered items count on when some of them are deleted. */
export const renumberFilter = visualFilter(transaction => {
  const {startState} = transaction
  if (!isTextEdit(transaction)) return transaction
  let end: number | undefined
  transaction.changes.iterChanges((from, to, _fromB, toB) => {
    if (to > from && itemMarker.test(startState.sliceDoc(from, to))) end = toB
  })
  if (end === undefined) return transaction
  const changes = newNumbers(transaction, transaction.state, end)
  return changes.length ? [transaction, {changes, sequential: true}] : transaction
})

/** Whether an item's marker stands right below another item. Elsewhere it may be the start of "-5" or "1.5". */
function goesOnWithList(state: EditorState, marker: SyntaxNode) {
  const above = marker.name === "ListMark" ? adjacentSibling(marker.parent!, -1) : null
  return isListItem(above) && lineNumberAt(state, above.to) + 1 === lineNumberAt(state, marker.from)
}

/**
 * A task's box or an item's marker without a blank behind it is one as long as the line ends there, as where a program
 * has trimmed it: what is typed then gets the blank.
 */
export const behindMarkerFilter = visualFilter(transaction => {
  const {startState} = transaction
  const typed = transaction.isUserEvent("input") ? insertedAtCaret(transaction) : undefined
  if (!typed || /^\s/.test(typed.text)) return transaction
  const {head} = startState.selection.main
  const marker = nodeAt(startState, head, -1)
  // Some signs make a link of a box: "[x](address)".
  const isBox = marker.name === "TaskMarker" && !/^[([:]/.test(typed.text)
  if (marker.to !== head || !(isBox || goesOnWithList(startState, marker))) return transaction
  return [transaction, {changes: {from: head, insert: " "}, sequential: true}]
})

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
  // What a caret leaves behind may go as well.
  const isEdit = ["delete", "input", "move", "select"].some(event => transaction.isUserEvent(event))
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
