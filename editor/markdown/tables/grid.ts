export type TableCell = HTMLTableCellElement

export interface GridPosition {
  row: number
  column: number
}

/** The last row that cells of a row may span: spans end with their part of the table. */
function lastRowOfPart(rows: readonly HTMLTableRowElement[], index: number) {
  const {parentNode} = rows[index]!
  while (rows[index + 1]?.parentNode === parentNode) index++
  return index
}

/** A table's cells by the places that they cover, in the order in which the rows show. */
export class TableGrid {
  readonly rows: readonly HTMLTableRowElement[]
  private readonly places: TableCell[][]
  private readonly positions = new Map<TableCell, GridPosition>()

  constructor(table: HTMLTableElement) {
    // Heads come first here and feet last, wherever they stand in the source.
    this.rows = [...table.rows]
    this.places = this.rows.map(() => [])
    for (const [row, {cells}] of this.rows.entries()) {
      const last = lastRowOfPart(this.rows, row)
      let column = 0
      for (const cell of cells) {
        while (this.places[row]![column]) column++
        this.positions.set(cell, {row, column})
        const bottom = cell.rowSpan ? Math.min(last, row + cell.rowSpan - 1) : last
        for (let y = row; y <= bottom; y++)
          for (let x = column; x < column + cell.colSpan; x++) this.places[y]![x] ??= cell
        column += cell.colSpan
      }
    }
  }

  get height() {
    return this.rows.length
  }

  get width() {
    return Math.max(0, ...this.places.map(({length}) => length))
  }

  /** All cells, row by row. */
  get cells(): TableCell[] {
    return [...this.positions.keys()]
  }

  at(row: number, column: number): TableCell | undefined {
    return this.places[row]?.[column]
  }

  /** The first place that a cell covers. */
  positionOf(cell: TableCell): GridPosition {
    const position = this.positions.get(cell)
    if (!position) throw new Error("Unknown cell")
    return position
  }

  /** How many rows and columns a cell covers. */
  spanOf(cell: TableCell) {
    const {row, column} = this.positionOf(cell)
    let bottom = row
    while (this.at(bottom + 1, column) === cell) bottom++
    return {rows: bottom - row + 1, columns: cell.colSpan}
  }

  /** The places between two positions, row by row. */
  between(a: GridPosition, b: GridPosition): (TableCell | undefined)[] {
    const [top, bottom] = [Math.min(a.row, b.row), Math.max(a.row, b.row)]
    const [left, right] = [Math.min(a.column, b.column), Math.max(a.column, b.column)]
    return Array.from({length: bottom - top + 1}, (_, row) =>
      Array.from({length: right - left + 1}, (_, column) => this.at(top + row, left + column)),
    ).flat()
  }
}
