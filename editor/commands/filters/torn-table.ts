import type {ChangeSpec, EditorState, Transaction} from "@codemirror/state"
import {escapeTablePipes} from "../../markdown/tables/cell-source"
import {cellsWithin, type TableCells, type TextRange, tableAround} from "../../syntax"
import {visualFilter} from "./visual-filter"

/**
 * The text that replaces the whole selection, or more of the tables at its ends; nothing when a transaction changes
 * anything else.
 */
function replacementOf({changes, startState}: Transaction, above?: TableCells, below?: TableCells) {
  const {from, to} = startState.selection.main
  const isReplaced = (start: number, end: number) =>
    start <= from && start >= (above?.from ?? from) && end >= to && end <= (below?.to ?? to)
  let replacement: string | undefined
  let count = 0
  changes.iterChanges((fromA, toA, _fromB, _toB, inserted) => {
    count++
    if (isReplaced(fromA, toA)) replacement = inserted.toString()
  })
  return count === 1 ? replacement : undefined
}

/** The text between two tables, or beside one, without the lines that keep it apart from them. */
function textOutside({doc}: EditorState, from: number, to: number, above?: TableCells, below?: TableCells) {
  let [start, end] = [above?.to ?? from, below?.from ?? to]
  if (above) start += /^\s*/.exec(doc.sliceString(start, end))![0].length
  if (below) end -= /\s*$/.exec(doc.sliceString(start, end))![0].length
  return start < end ? [{from: start, to: end}] : []
}

/**
 * Of a table that a selection takes in only in part, deleting, cutting or typing takes the selected text of its cells.
 * The rest of its source stays, and with it the table.
 */
export const tornTableFilter = visualFilter(transaction => {
  const {startState, docChanged} = transaction
  const {from, to, empty} = startState.selection.main
  const isEdit = transaction.isUserEvent("delete") || transaction.isUserEvent("input")
  if (!docChanged || empty || !isEdit) return transaction
  const above = tableAround(startState, from)
  const below = tableAround(startState, to)
  const text = above || below ? replacementOf(transaction, above, below) : undefined
  if (text === undefined) return transaction
  const isOneTable = above?.from === below?.from
  const tables = isOneTable ? [above!] : [above, below].filter(table => table !== undefined)
  const cells = tables.flatMap(table => cellsWithin(table, {from, to}).flat())
  if (isOneTable && cells.length === 1 && cells[0]!.from === from && cells[0]!.to === to) return transaction
  const outside = isOneTable ? [] : textOutside(startState, from, to, above, below)
  const changes: ChangeSpec[] = [...cells, ...outside].map((range: TextRange) => range)
  // In a cell a line's end would be the row's.
  const start = above ? (cells[0]?.from ?? from) : from
  const insert = above ? escapeTablePipes(text.replaceAll("\n", "<br>")) : text
  return {
    changes: [...changes, {from: start, insert}],
    selection: {anchor: start + insert.length},
    scrollIntoView: true,
    userEvent: text ? "input" : "delete.selection",
  }
})
