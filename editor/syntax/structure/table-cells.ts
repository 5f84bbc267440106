import type {EditorState} from "@codemirror/state"
import {readHtmlTable, splitPipeTableCells} from "../../markdown/tables"
import {nodeAt, type TextRange, topLevelBlock} from "../nodes"

/** A table that a position stands in, with the text of its cells row by row. */
export interface TableCells extends TextRange {
  rows: TextRange[][]
}

function rowsOf(name: string, source: string): readonly (readonly TextRange[])[] | undefined {
  if (name === "Table") return splitPipeTableCells(source)
  if (/^\s*<table\b/i.test(source))
    return readHtmlTable(source)?.rows.map(row => row.filter(cell => cell !== undefined))
}

/** The table around a position; none where a selection that ends there takes in all of it or nothing. */
export function tableAround(state: EditorState, position: number): TableCells | undefined {
  const {name, from, to} = topLevelBlock(nodeAt(state, position, 1))
  if ((name !== "Table" && name !== "HTMLBlock") || position <= from || position >= to) return
  const rows = rowsOf(name, state.sliceDoc(from, to))
  if (!rows) return
  return {from, to, rows: rows.map(row => row.map(cell => ({from: from + cell.from, to: from + cell.to})))}
}

/** What a range covers of a table's cells, row by row. */
export const cellsWithin = ({rows}: TableCells, {from, to}: TextRange): TextRange[][] =>
  rows
    .map(row =>
      row
        .map(cell => ({from: Math.max(from, cell.from), to: Math.min(to, cell.to)}))
        .filter(cell => cell.from < cell.to),
    )
    .filter(row => row.length)
