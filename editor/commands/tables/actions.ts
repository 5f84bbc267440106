/*
 * Runs the named actions on a table, mostly from its active cell. runTableAction clears the last
 * message, hands over to run and shows a thrown error below the table. run looks a name up first
 * among the moves, then among the plain changes, and tells the remaining ones apart itself.
 * Structural edits go through table.restructure, while deleting and converting the table replace
 * it as a whole. Copying is asynchronous and therefore shows its own failure. Emptying cells
 * writes through the model instead.
 */
import {language} from "@codemirror/language"
import {type Alignment, type Step, type TableModel, tableAsHtml, tableAsMarkdown} from "../../markdown/tables"
import {failureText} from "../../texts"
import type {TableView} from "../../visual"
import {withoutNeedlessEscapes} from "../clipboard/escapes"

/** What tools, menus and keys do with a table. */
export type TableAction =
  | `${Alignment}Align`
  | `add${"Row" | "Column"}${"Before" | "After"}`
  | `delete${"Row" | "Column" | "Table"}`
  | "moveRowUp"
  | "moveRowDown"
  | "moveColumnLeft"
  | "moveColumnRight"
  | "mergeTableCells"
  | "splitTableCell"
  | "copyTable"
  | "convertTableFormat"

type Change = (model: TableModel, row: number, column: number) => void

const align =
  (alignment: Alignment): Change =>
  (model, _row, column) =>
    model.align(column, alignment)

/**
 * Row and column have to come from a position on the grid, as run provides, because the lookup is
 * asserted to find a cell.
 */
const spanAt = ({grid}: TableModel, row: number, column: number) => grid.spanOf(grid.at(row, column)!)

/** Changes in place; the same cell stays open. */
const changes: Partial<Record<TableAction, Change>> = {
  leftAlign: align("left"),
  centerAlign: align("center"),
  rightAlign: align("right"),
  addRowBefore: (model, row) => model.insertRow(row),
  // Steps over the whole span: for a cell in row 1 that spans 2 rows, the new row gets index 3,
  // not 2, which would lie inside the cell.
  addRowAfter: (model, row, column) => model.insertRow(row + spanAt(model, row, column).rows),
  addColumnBefore: (model, _row, column) => model.insertColumn(column),
  addColumnAfter: (model, row, column) => model.insertColumn(column + spanAt(model, row, column).columns),
  deleteRow: (model, row) => model.deleteRow(row),
  deleteColumn: (model, _row, column) => model.deleteColumn(column),
  splitTableCell: (model, row, column) => model.split(model.grid.at(row, column)!),
}

/**
 * Kept apart from the changes because the caret has to be told its new position.
 */
const moves: Partial<Record<TableAction, {what: "Row" | "Column"; step: Step}>> = {
  moveRowUp: {what: "Row", step: -1},
  moveRowDown: {what: "Row", step: 1},
  moveColumnLeft: {what: "Column", step: -1},
  moveColumnRight: {what: "Column", step: 1},
}

/** Moves the row or column of the active cell, and the caret with it. */
function move(table: TableView, {what, step}: {what: "Row" | "Column"; step: Step}): boolean {
  const {active} = table.selection
  if (!active) return false
  const {row, column} = table.model.grid.positionOf(active)
  const isRow = what === "Row"
  // Asked before anything is restructured, so that an impossible move leaves the table alone and
  // is answered with false.
  if (!(isRow ? table.model.canMoveRow(row, step) : table.model.canMoveColumn(column, step))) return false
  // The second argument is the position after the move: from row 2, moveRowDown names row 3 in the
  // same column.
  table.restructure(
    model => (isRow ? model.moveRow(row, step) : model.moveColumn(column, step)),
    isRow ? {row: row + step, column} : {row, column: column + step},
  )
  return true
}

async function copyTable(table: TableView) {
  table.store()
  const text = table.model.serialize()
  // Spreading false adds nothing, so a pipe table offers plain text alone, while an HTML table
  // offers its source under both types.
  const types: Record<string, string> = {"text/plain": text, ...(table.model.html && {"text/html": text})}
  const item = new ClipboardItem(
    Object.fromEntries(Object.entries(types).map(([type, data]) => [type, new Blob([data], {type})])),
  )
  try {
    await navigator.clipboard.write([item])
  } catch (error) {
    // The promise rejects after runTableAction has left its try block, so that catch can't see it.
    // The error is still passed on to whoever awaits the result.
    showReason(table, error)
    throw error
  }
}

function convert(table: TableView) {
  table.closeCell()
  // Taken from the table only after the cell is closed, so that the conversion uses the model as
  // it stands then.
  const {model, editor} = table
  const tidy = (cell: string) => withoutNeedlessEscapes(editor.view.state.facet(language)!, cell)
  table.replace(model.html ? tableAsMarkdown(model, tidy) : tableAsHtml(model, editor.parser))
}

function merge(table: TableView) {
  const {corners} = table.selection
  if (!corners) return
  // The corners may come in either order: (3, 1) and (1, 2) put the caret at row 1, column 1.
  const [a, b] = corners
  table.restructure(model => model.merge(a, b), {
    row: Math.min(a.row, b.row),
    column: Math.min(a.column, b.column),
  })
}

/** Tells the user below the table why something couldn't be done, until the next thing is. */
function showReason(table: TableView, reason?: unknown) {
  // Looks at direct children only, and runs even without a reason: that is how a call with no
  // reason clears the message.
  table.dom.querySelector(":scope > .qz-table-alert")?.remove()
  if (reason === undefined) return
  const alert = document.createElement("div")
  alert.className = "qz-table-alert"
  alert.role = "alert"
  alert.textContent = failureText(reason, table.editor.preferences.locale)
  table.dom.append(alert)
}

/**
 * Runs an action on the active cell of a table. Answers whether there was anything to do, or a promise where that takes
 * a while.
 */
export function runTableAction(table: TableView, action: TableAction): boolean | Promise<void> {
  showReason(table)
  try {
    return run(table, action)
  } catch (error) {
    showReason(table, error)
    // A failed action still counts as handled, since false would mean that there was nothing to
    // do.
    return true
  }
}

function run(table: TableView, action: TableAction): boolean | Promise<void> {
  const {active} = table.selection
  if (table.isReadOnly || !active) return false
  const shift = moves[action]
  if (shift) return move(table, shift)
  // A name in neither record falls through to the branches below, the last of which merges. A new
  // action needs an entry or a branch of its own, or it would merge cells.
  const change = changes[action]
  if (change) {
    const {row, column} = table.model.grid.positionOf(active)
    table.restructure(model => change(model, row, column))
  } else if (action === "copyTable") return copyTable(table)
  else if (action === "deleteTable") table.replace("")
  else if (action === "convertTableFormat") convert(table)
  else merge(table)
  return true
}

/** Gives a table another number of rows and columns. */
export function reshapeTable(table: TableView, rows: number, columns: number) {
  // Turns away zero, negative numbers, fractions and NaN without a message.
  if (![rows, columns].every(count => Number.isSafeInteger(count) && count > 0)) return
  table.restructure(model => model.reshape(rows, columns))
}

/** Empties the marked cells. */
export function clearCells(table: TableView): boolean {
  const {selection, isReadOnly, open} = table
  if (open || isReadOnly || !selection.cells.size) return false
  // All cells are emptied in the model first, then written in a single step.
  for (const cell of selection.cells) table.model.setCell(cell, "")
  table.write("delete")
  return true
}
