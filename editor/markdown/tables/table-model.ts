import {failure} from "../../../packages/core"
import type {MarkdownParser} from "../parser"
import {type GridPosition, type TableCell, TableGrid} from "./grid"

export type Alignment = "left" | "center" | "right"
export type Step = -1 | 1

export type TableParser = Pick<MarkdownParser, "inline">

/** Puts HTML into a cell; `source` is what it was made of. */
export type ShowCell = (cell: TableCell, html: string, source: string) => void

const showPlainly: ShowCell = (cell, html) => {
  cell.innerHTML = html
}

/**
 * A table that is edited: the element that shows it, and the source of each cell. What else is done to the element's
 * cells, such as opening an input in one, never reaches the text.
 */
export abstract class TableModel {
  /** Whether it is written as HTML. */
  abstract readonly html: boolean
  abstract readonly table: HTMLTableElement
  private readonly sources = new WeakMap<TableCell, string>()
  private lastGrid?: TableGrid

  constructor(private readonly show: ShowCell = showPlainly) {}

  /** The table's text. As long as nothing has changed, it is the one that was read. */
  abstract serialize(): string
  /** A table of the cells alone. */
  protected abstract sourceOf(cells: ReadonlySet<TableCell>): string
  /** The HTML that shows a cell's source. */
  protected abstract display(source: string): string
  protected abstract setColumnAlignment(column: number, alignment: Alignment): void
  /** Called after rows or columns have come, gone or moved. */
  protected abstract restructured(): void
  protected abstract changed(cell: TableCell): void

  get grid(): TableGrid {
    return (this.lastGrid ??= new TableGrid(this.table))
  }

  /** The source of a cell: inline Markdown or HTML. */
  value(cell: TableCell): string {
    return this.sources.get(cell) ?? ""
  }

  /** @param render false for a cell that shows its new source already */
  setCell(cell: TableCell, source: string, render = true) {
    if (source === this.value(cell)) return
    this.sources.set(cell, source)
    if (render) this.render(cell)
    this.changed(cell)
  }

  /** Shows the source of a cell. */
  render(cell: TableCell) {
    const source = this.value(cell)
    this.show(cell, this.display(source) || "<br>", source)
  }

  /** What is copied of a table: the source of a cell, the table of several, or all of it. */
  selectionSource(cells: ReadonlySet<TableCell>): string {
    const [first] = cells
    if (cells.size === 1) return this.value(first!)
    return cells.size === this.grid.cells.length ? this.serialize() : this.sourceOf(cells)
  }

  /** Gives a cell the source that was read for it. */
  protected readCell(cell: TableCell, source: string) {
    this.sources.set(cell, source)
  }

  protected newCell(name: string): TableCell {
    const cell = this.table.ownerDocument.createElement(name) as TableCell
    this.render(cell)
    return cell
  }

  /**
   * Reads another text of the same table. What reads as before stays as it is: only new rows are to be rendered. Answers
   * the rows that have gone, or nothing when it takes a table of its own to show the text.
   */
  reread(_source: string): readonly HTMLTableRowElement[] | undefined {
    return undefined
  }

  protected forgetGrid() {
    this.lastGrid = undefined
  }

  protected restructure() {
    this.forgetGrid()
    this.restructured()
    this.forgetGrid()
  }

  align(column: number, alignment: Alignment) {
    const {grid} = this
    for (let row = 0; row < grid.height; row++) {
      const cell = grid.at(row, column)
      if (cell) cell.style.textAlign = alignment
    }
    this.setColumnAlignment(column, alignment)
  }

  /** The first cell of a row that stands behind a column. */
  private cellBehind(row: number, column: number): TableCell | undefined {
    const {grid} = this
    return [...(grid.rows[row]?.cells ?? [])].find(cell => grid.positionOf(cell).column > column)
  }

  private emptyCells(name: string, count: number): DocumentFragment {
    const cells = this.table.ownerDocument.createDocumentFragment()
    for (let made = 0; made < count; made++) cells.append(this.newCell(name))
    return cells
  }

  /** Inserts rows of empty cells before the one at the index, or at the end. */
  insertRow(index: number, count = 1) {
    const {grid, table} = this
    const at = Math.min(index, grid.height)
    const next = grid.rows[at]
    const grown = new Set<TableCell>()
    let free = 0
    for (let column = 0; column < Math.max(1, grid.width); column++) {
      const above = grid.at(at - 1, column)
      if (above && above === grid.at(at, column)) grown.add(above)
      else {
        free++
        // A cell may claim more rows than there were: the new ones are none of them.
        if (above && above.rowSpan !== 1) above.rowSpan = grid.spanOf(above).rows
      }
    }
    for (const cell of grown) cell.rowSpan = grid.spanOf(cell).rows + count
    const rows = table.ownerDocument.createDocumentFragment()
    for (let made = 0; made < count; made++)
      rows.appendChild(table.ownerDocument.createElement("tr")).append(this.emptyCells("td", free))
    const previous = grid.rows[at - 1]
    // Between the body and the feet they belong to the body.
    if (next && !(previous && next.parentElement?.localName === "tfoot")) next.before(rows)
    else if (previous) previous.after(rows)
    else table.append(rows)
    this.restructure()
  }

  /** Deletes rows from the index on. The last row stays. */
  deleteRow(index: number, count = 1) {
    const {grid} = this
    const end = Math.min(index + count, grid.height)
    if (index >= end || end - index === grid.height) return
    const cells = new Set(grid.between({row: index, column: 0}, {row: end - 1, column: grid.width - 1}))
    for (const cell of cells) {
      if (!cell) continue
      const {row, column} = grid.positionOf(cell)
      const {rows} = grid.spanOf(cell)
      const kept = rows - (Math.min(end, row + rows) - Math.max(index, row))
      if (!kept) continue
      if (row >= index) {
        const behind = this.cellBehind(end, column)
        if (behind) behind.before(cell)
        else grid.rows[end]!.append(cell)
      }
      cell.rowSpan = kept
    }
    for (const row of grid.rows.slice(index, end)) row.remove()
    this.restructure()
  }

  /** Inserts columns of empty cells before the one at the index, or at the end. */
  insertColumn(index: number, count = 1) {
    const {grid} = this
    const grown = new Set<TableCell>()
    for (const [number, row] of grid.rows.entries()) {
      const before = grid.at(number, index - 1)
      if (before && before === grid.at(number, index)) {
        if (!grown.has(before)) before.colSpan += count
        grown.add(before)
        continue
      }
      const cells = this.emptyCells(this.isHeadRow(row) ? "th" : "td", count)
      const behind = this.cellBehind(number, index - 1)
      if (behind) behind.before(cells)
      else row.append(cells)
    }
    this.restructure()
  }

  private isHeadRow(row: HTMLTableRowElement) {
    return row === this.grid.rows[0] && [...row.cells].every(({localName}) => localName === "th")
  }

  /** Deletes columns from the index on. The last column stays. */
  deleteColumn(index: number, count = 1) {
    const {grid} = this
    const end = Math.min(index + count, grid.width)
    if (index >= end || end - index === grid.width) return
    const cells = grid.between({row: 0, column: index}, {row: grid.height - 1, column: end - 1})
    for (const cell of new Set(cells)) {
      if (!cell) continue
      const {column} = grid.positionOf(cell)
      const kept = cell.colSpan - (Math.min(end, column + cell.colSpan) - Math.max(index, column))
      if (kept) cell.colSpan = kept
      else cell.remove()
    }
    this.restructure()
  }

  /** Gives the table so many rows and columns: the last ones come or go. */
  reshape(rows: number, columns: number) {
    const {height, width} = this.grid
    if (rows < height) this.deleteRow(rows, height - rows)
    if (columns < width) this.deleteColumn(columns, width - columns)
    if (rows > height) this.insertRow(height, rows - height)
    if (columns > width) this.insertColumn(width, columns - width)
  }

  private hasSpans(name: "rows" | "columns") {
    return this.grid.cells.some(cell => this.grid.spanOf(cell)[name] > 1)
  }

  /** The first row is the head: it stays, and nothing takes its place. */
  canMoveRow(index: number, step: Step): boolean {
    const target = index + step
    return index > 0 && target > 0 && target < this.grid.height && !this.hasSpans("rows")
  }

  moveRow(index: number, step: Step) {
    if (!this.canMoveRow(index, step)) return
    const {rows} = this.grid
    moveBeside(rows[index]!, rows[index + step]!, step)
    this.restructure()
  }

  canMoveColumn(index: number, step: Step): boolean {
    const target = index + step
    const fits = index >= 0 && target >= 0 && target < this.grid.width
    return fits && !this.hasSpans("rows") && !this.hasSpans("columns")
  }

  moveColumn(index: number, step: Step) {
    if (!this.canMoveColumn(index, step)) return
    for (const {cells} of this.grid.rows) {
      const [cell, target] = [cells[index], cells[index + step]]
      if (cell && target) moveBeside(cell, target, step)
    }
    this.restructure()
  }

  /** Makes one cell of all between two positions. */
  merge(_a: GridPosition, _b: GridPosition) {
    throw failure("mergedCells")
  }

  /** Parts a merged cell again. Only HTML tables have any. */
  split(_cell: TableCell) {}

  /** Gives a column a width in pixels. Only HTML tables can keep it. */
  resize(_column: number, _width: number) {}

  /** Writes sources into the cells from a position on. Rows and columns that are missing are added. */
  fill({row, column}: GridPosition, values: readonly (readonly string[])[]) {
    const width = Math.max(...values.map(({length}) => length))
    const {grid} = this
    this.reshape(Math.max(grid.height, row + values.length), Math.max(grid.width, column + width))
    for (const [y, line] of values.entries())
      for (const x of line.keys()) this.split(this.grid.at(row + y, column + x)!)
    for (const [y, line] of values.entries())
      for (const [x, value] of line.entries()) this.setCell(this.grid.at(row + y, column + x)!, value)
  }
}

export function moveBeside(element: Element, target: Element, step: Step) {
  if (step < 0) target.before(element)
  else target.after(element)
}
