import {type TableCell, type TableModel, undrawnRow} from "../../markdown/tables"
import {Pace} from "../../pace"

/** Milliseconds in which more rows are drawn than a window shows. */
const firstGlance = 10
/** So many rows are laid out at once without anybody noticing. */
const rowsAtOnce = 100
/** How high a row of one line is. */
const rowHeight = 42

/** Every cell that is drawn has content, if only a line break. */
const isDrawn = ({cells}: HTMLTableRowElement) => cells[0]?.hasChildNodes() ?? true

/**
 * Draws the rows of a table that aren't yet. In a table of thousands that takes a second or more: what the first glance
 * falls on comes at once, the rest from the top to the bottom while the user goes on.
 */
export class RowDrawing {
  private waiting: readonly HTMLTableRowElement[]

  /**
   * @param body the element around the table
   * @param height of the table when it was last seen
   */
  constructor(
    private readonly model: TableModel,
    private readonly body: HTMLElement,
    height: number | undefined,
  ) {
    const rows = model.grid.rows.filter(row => !isDrawn(row))
    const glance = new Pace(firstGlance)
    let drawn = 0
    while (drawn < rows.length && !glance.isSpent) this.draw(rows[drawn++]!)
    this.waiting = rows.slice(drawn)
    if (!this.waiting.length) return
    for (const row of this.waiting) row.setAttribute(undrawnRow, "")
    // What stands below the table stays in its place meanwhile, and places within it can be scrolled to.
    body.style.minHeight = `${height ?? model.grid.height * rowHeight}px`
    void this.drawRest()
  }

  private draw(row: HTMLTableRowElement) {
    if (!isDrawn(row)) for (const cell of row.cells) this.model.render(cell)
  }

  private show(rows: readonly HTMLTableRowElement[]) {
    for (const row of rows) row.removeAttribute(undrawnRow)
    this.waiting = this.waiting.slice(rows.length)
    if (!this.waiting.length) this.body.style.removeProperty("min-height")
  }

  private async drawRest() {
    const pace = new Pace()
    await pace.rest()
    while (this.waiting.length) {
      const piece = this.waiting.slice(0, rowsAtOnce)
      for (const row of piece) {
        if (pace.isSpent) await pace.rest()
        if (!this.waiting.length) return
        this.draw(row)
      }
      await pace.rest()
      if (!this.waiting.length) return
      this.show(piece)
      // Lays out this piece alone.
      this.body.getBoundingClientRect()
      await pace.rest()
    }
  }

  stop() {
    this.waiting = []
    this.body.style.removeProperty("min-height")
  }

  /** Makes sure that a cell is to be seen, with all before it. */
  reach(cell: TableCell) {
    if (!cell.parentElement?.hasAttribute(undrawnRow)) return
    for (const row of this.waiting) this.draw(row)
    this.show(this.waiting)
  }
}
