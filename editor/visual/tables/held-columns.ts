import type {EditedTable} from "../../markdown/tables"

/**
 * From so many cells on, finding the widths of the columns anew takes longer than a key may: what is typed wraps instead
 * of moving all cells.
 */
const manyCells = 400

/** Holds the columns of a table as wide as they are. Answers the function that lets them go. */
function freezeColumns(table: HTMLTableElement): () => void {
  const widths = Array.from(table.rows[0]?.cells ?? [], cell => cell.getBoundingClientRect().width)
  const columns = document.createElement("colgroup")
  for (const width of widths)
    columns.append(Object.assign(document.createElement("col"), {width: String(width)}))
  table.style.width = `${table.getBoundingClientRect().width}px`
  table.style.tableLayout = "fixed"
  table.prepend(columns)
  return () => {
    columns.remove()
    table.style.removeProperty("width")
    table.style.removeProperty("table-layout")
  }
}

/** Keeps the columns of a table as wide as they are while its cells change. */
export class HeldColumns {
  private thaw?: () => void

  constructor(private readonly model: EditedTable) {}

  /** Whether the columns of the table are held for as long as one writes in it. */
  get isLarge() {
    return this.model.grid.cells.length >= manyCells
  }

  hold() {
    if (!this.model.html) this.thaw ??= freezeColumns(this.model.table)
  }

  release() {
    this.thaw?.()
    this.thaw = undefined
  }
}
