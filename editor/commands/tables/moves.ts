import type {TableCell} from "../../markdown/tables"
import {isElement} from "../../page-nodes"
import {type CaretStep, caretRect, leaveBlockWidget, type TableView, topBlockAt} from "../../visual"

const isBack = (step: CaretStep) => step === "left" || step === "up"

function neighbourOf({model: {grid}}: TableView, cell: TableCell, step: CaretStep): TableCell | undefined {
  if (step === "left" || step === "right") {
    const {cells} = grid
    return cells[cells.indexOf(cell) + (step === "left" ? -1 : 1)]
  }
  const {row, column} = grid.positionOf(cell)
  return grid.at(step === "up" ? row - 1 : row + grid.spanOf(cell).rows, column)
}

/** Whether a block stands on the side of the table that a step leads to. */
function hasNeighbour({view, range}: TableView, step: CaretStep) {
  const block = topBlockAt(view.state, range.from, 1)
  return Boolean(isBack(step) ? block?.prevSibling : block?.nextSibling)
}

/** Where the caret is, from the window's left edge. */
function caretX(table: TableView): number | undefined {
  const element = table.view.root.activeElement
  return isElement(element) ? caretRect(element)?.left : undefined
}

/** An arrow key in a table: to the next cell, or out of the table, where the caret can't go on in its cell. */
export function moveAcrossCells(table: TableView, step: CaretStep): boolean {
  const {open, selection, view} = table
  const cell = open?.cell ?? selection.active
  if (!cell || (open && !open.input.endsAt(step))) return false
  const isVertical = step === "up" || step === "down"
  if (isVertical) table.goalX ??= caretX(table)
  const {goalX} = table
  const target = neighbourOf(table, cell, step)
  if (target)
    table.openCell(target, {edge: isBack(step) ? "end" : "start", x: isVertical ? goalX : undefined})
  else if (step === "down" || hasNeighbour(table, step)) {
    const {from} = table.range
    table.closeCell()
    const left = view.contentDOM.getBoundingClientRect().left
    leaveBlockWidget(view, from, isBack(step), isVertical && goalX !== undefined ? goalX - left : undefined)
  }
  return true
}

/** Tab and Shift-Tab. Behind the last cell a new row begins. */
export function goToCell(table: TableView, step: 1 | -1): boolean {
  const {
    selection,
    model: {grid},
  } = table
  const {cells, height} = grid
  const cell = selection.active
  if (!cell) return false
  const target = cells[cells.indexOf(cell) + step]
  if (target) table.openCell(target, {edge: "start"})
  else if (step > 0 && !table.isReadOnly) {
    table.restructure(model => model.insertRow(height), {row: height, column: 0})
    table.openCell(selection.active!, {edge: "start"})
  }
  return true
}
