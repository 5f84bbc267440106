import type {InsertionTarget} from "../context"
import {focusedTable} from "../visual"
import {captureTextInsertion, type InsertionPlace} from "./clipboard/insertion-place"
import {captureCellInsertion} from "./tables/cell-insertion"

/** Remembers the selection, in the text or in a cell of a table, until `release` is called. */
export function captureInsertion(editor: InsertionTarget): InsertionPlace {
  const table = focusedTable(editor.view)
  return (table && captureCellInsertion(table)) ?? captureTextInsertion(editor)
}
