export type TableCell = HTMLTableCellElement

export interface GridPosition {
  row: number
  column: number
}

/** For each row the last one that its cells may span: spans end with their part of the table. */
function lastRowsOfParts(rows: readonly HTMLTableRowElement[]): readonly number[] {
  const lasts = rows.map((_, index) => index)
  for (let index = rows.length - 2; index >= 0; index--)
    if (rows[index]!.parentNode === rows[index + 1]!.parentNode) lasts[index] = lasts[index + 1]!
  return lasts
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
    const lasts = lastRowsOfParts(this.rows)
    for (const [row, {cells}] of this.rows.entries()) {
      const last = lasts[row]!
      let column = 0
      for (const cell of cells) {
        while (this.places[row]![column]) column++
        this.positions.set(cell, {row, column})
        const {rowSpan, colSpan} = cell
        const bottom = rowSpan ? Math.min(last, row + rowSpan - 1) : last
        for (let y = row; y <= bottom; y++)
          for (let x = column; x < column + colSpan; x++) this.places[y]![x] ??= cell
        column += colSpan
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
