import type {EditedTable, GridPosition, TableCell} from "../../markdown/tables"

/** Which cells of a table the user works on. */
export class CellSelection {
  /** The cell that tools and keys act on. */
  active?: TableCell
  /** Whether several cells are marked, or one as a whole. */
  isRange = false
  private anchor?: GridPosition
  private head?: GridPosition
  private marked: ReadonlySet<TableCell> = new Set()

  constructor(private readonly table: () => EditedTable) {}

  /** @param extend marks all cells from the one that was chosen before */
  select(cell: TableCell, extend = false) {
    const {grid} = this.table()
    const position = grid.positionOf(cell)
    if (!extend || !this.anchor) this.anchor = position
    this.head = position
    this.active = cell
    this.isRange = extend
    this.mark(extend ? grid.between(this.anchor, position).filter(each => each !== undefined) : [])
  }

  private mark(cells: readonly TableCell[]) {
    const marked = new Set(cells)
    for (const cell of this.marked) if (!marked.has(cell)) cell.classList.remove("qz-cell-selected")
    for (const cell of marked) cell.classList.add("qz-cell-selected")
    this.marked = marked
  }

  /** The cells that are marked, or else the active one. */
  get cells(): ReadonlySet<TableCell> {
    return this.isRange ? this.marked : new Set(this.active ? [this.active] : [])
  }

  /** Two opposite corners of what is marked, whichever of its cells is active. */
  get corners(): [GridPosition, GridPosition] | undefined {
    const {anchor, head} = this
    return anchor && head && [anchor, head]
  }

  clear() {
    this.mark([])
    this.isRange = false
    this.anchor = this.head = this.active = undefined
  }
}
