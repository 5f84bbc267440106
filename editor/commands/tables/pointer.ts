import type {TableCell} from "../../markdown/tables"
import type {TableView} from "../../visual"

/** The cell of this table, not of one inside it, that an event comes from. */
export function cellOf({model}: TableView, {target}: Event): TableCell | undefined {
  let cell = (target as Element).closest<TableCell>("td, th")
  while (cell && cell.closest("table") !== model.table) cell = cell.parentElement!.closest("td, th")
  return cell ?? undefined
}

/** Both ends of a text selection in a cell, as points of the window. */
function selectedPoints(cell: TableCell) {
  const selection = cell.ownerDocument.getSelection()
  if (!selection || selection.isCollapsed || !cell.contains(selection.anchorNode)) return
  if (!cell.contains(selection.focusNode)) return
  const pointAt = (node: Node, offset: number) => {
    const range = cell.ownerDocument.createRange()
    range.setStart(node, offset)
    const {left, top, height} = range.getBoundingClientRect()
    return {x: left, y: top + height / 2}
  }
  return {
    anchor: pointAt(selection.anchorNode!, selection.anchorOffset),
    head: pointAt(selection.focusNode!, selection.focusOffset),
  }
}

/** The formula of a cell that is clicked. Formulas in embedded notes aren't the cell's own. */
function clickedFormula(cell: TableCell, {target, clientX: x}: MouseEvent) {
  const formula = (target as Element).closest(".katex")
  const own = Array.from(cell.querySelectorAll(".katex")).filter(each => !each.closest(".qz-embed"))
  const index = formula ? own.indexOf(formula) : -1
  return index < 0 ? undefined : {formula: index, rect: formula!.getBoundingClientRect(), x}
}

/** The cell that is nearest to a point beside the table. */
function nearestCell({model: {grid}}: TableView, {clientX, clientY}: MouseEvent): TableCell | undefined {
  const row = grid.rows.findLast(row => row.getBoundingClientRect().top <= clientY) ?? grid.rows[0]
  const cells = [...(row?.cells ?? [])]
  return cells.findLast(cell => cell.getBoundingClientRect().left <= clientX) ?? cells[0]
}

/** Offers the marked cells to the assistant. */
function rememberCells({model, selection, range, editor}: TableView) {
  const cells = [...selection.cells].map(cell => ({
    row: model.grid.positionOf(cell).row,
    column: cell.cellIndex,
  }))
  editor.rememberTableSelection(range, model.selectionSource(selection.cells), cells)
}

/** Presses choose cells, drags mark them, and clicks open one to write in. */
export function bindPointer(table: TableView) {
  const {dom, selection, view, signal} = table
  const page = dom.ownerDocument
  /** The cell in which the button went down. */
  let pressed: TableCell | undefined

  const mark = (cell: TableCell) => {
    table.closeCell()
    selection.select(cell, true)
    page.getSelection()?.removeAllRanges()
    table.focusCell(cell)
  }

  dom.addEventListener(
    "pointerdown",
    event => {
      const cell = cellOf(table, event)
      if (!cell || event.button !== 0) return
      table.goalX = undefined
      pressed = cell
      // The press gives it the focus, so that the table keeps it.
      cell.tabIndex = -1
      if (event.shiftKey && selection.active && cell !== table.open?.cell) mark(cell)
      else if (cell !== table.open?.cell) table.press(cell)
    },
    {signal},
  )
  dom.addEventListener(
    "pointerover",
    event => {
      const cell = cellOf(table, event)
      if (cell && pressed && event.buttons === 1 && (cell !== pressed || selection.isRange)) mark(cell)
    },
    {signal},
  )
  const release = ({type}: Event) => {
    if (type === "pointerup" && pressed && selection.isRange) rememberCells(table)
    // A drag may end without a click.
    if (pressed) setTimeout(() => table.release())
    pressed = undefined
  }
  for (const type of ["pointerup", "pointercancel"]) page.addEventListener(type, release, {signal})

  const isBeside = ({target}: Event) => target === dom || target === table.body
  dom.addEventListener("mousedown", event => isBeside(event) && event.preventDefault(), {signal})
  dom.addEventListener(
    "click",
    event => {
      const cell = isBeside(event) ? nearestCell(table, event) : cellOf(table, event)
      const target = event.target as Element
      const link = target.closest("a")
      const opensLink = link && (event.ctrlKey || event.metaKey)
      // A link of the document would take the window along.
      if (link) event.preventDefault()
      if (!cell || opensLink || selection.isRange || table.open?.cell === cell) return
      if (target.closest(".qz-wiki-card")) return
      const point = {x: event.clientX, y: event.clientY}
      const formula = table.model.html ? undefined : clickedFormula(cell, event)
      table.openCell(cell, formula ?? selectedPoints(cell) ?? {anchor: point, head: point})
    },
    {signal},
  )
  dom.addEventListener("click", () => table.release(), {signal})
  page.addEventListener(
    "pointerdown",
    event => {
      if (dom.contains(event.target as Node) || !view.dom.contains(event.target as Node)) return
      selection.clear()
    },
    {capture: true, signal},
  )
  dom.addEventListener("qz-table-cross-selection", () => selection.clear(), {signal})
}
