/*
 * Turns the active cell of a table into the menu's list of table actions. Position, spans and
 * table format are read once, while the list is built, and decide which entries exist and which
 * are disabled; running one hands the table to runTableAction().
 */
import {runTableAction, type TableAction} from "../../commands"
import type {EditorTexts} from "../../texts"
import {isMacPlatform, type TableView} from "../../visual"
import type {MenuItem} from "./menu-stack"

/** Rows and columns around a cell, tables as a whole. */
export function tableEntries(table: TableView, texts: EditorTexts): MenuItem[] {
  const {model, selection, isReadOnly} = table
  const {grid} = model
  // Needs an active cell that is in the grid, which tableInUse() checks before it answers a table.
  const {row, column} = grid.positionOf(selection.active!)
  // Where both sets of texts have the same key, the context menu's wins.
  const names = {...texts.table, ...texts.contextMenu.table}
  const insertKeys = isMacPlatform ? "⌘ + ⌥" : "Ctrl + Alt"
  const entry = (
    action: TableAction & keyof typeof names,
    {shortcut, isOff = false}: {shortcut?: string; isOff?: boolean} = {},
  ): MenuItem => ({
    label: names[action] as string,
    shortcut,
    isDisabled: isReadOnly || isOff,
    run: () => void runTableAction(table, action),
  })
  const cell = grid.at(row, column)!
  // Merging and splitting are listed for HTML tables only, as Markdown's have no spans. A cell
  // with a colSpan of 2 can be split, one of 1 by 1 can't. The last row or column can't be deleted
  // by itself, but the whole table can.
  return [
    entry("addRowBefore", {shortcut: `${insertKeys} + ↑`}),
    entry("addRowAfter", {shortcut: `${insertKeys} + ↓`}),
    entry("addColumnBefore", {shortcut: `${insertKeys} + ←`}),
    entry("addColumnAfter", {shortcut: `${insertKeys} + →`}),
    entry("moveRowUp", {shortcut: "Shift + ↑", isOff: !model.canMoveRow(row, -1)}),
    entry("moveRowDown", {shortcut: "Shift + ↓", isOff: !model.canMoveRow(row, 1)}),
    entry("moveColumnLeft", {shortcut: "Shift + ←", isOff: !model.canMoveColumn(column, -1)}),
    entry("moveColumnRight", {shortcut: "Shift + →", isOff: !model.canMoveColumn(column, 1)}),
    ...(model.html
      ? [
          entry("mergeTableCells", {isOff: !selection.isRange}),
          entry("splitTableCell", {isOff: cell.rowSpan === 1 && cell.colSpan === 1}),
        ]
      : []),
    {...entry("convertTableFormat"), label: model.html ? names.toMarkdown : names.toHtml},
    entry("deleteRow", {isOff: grid.height === 1}),
    entry("deleteColumn", {isOff: grid.width === 1}),
    entry("deleteTable"),
  ]
}
