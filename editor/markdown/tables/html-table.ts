/*
 * Keeps a table from an HTML block as elements to edit, and turns it back into text while
 * rewriting as little as it can. The constructor takes each cell's HTML out of its element and
 * records it as the cell's value; that value, not what the element shows, is what gets written.
 * Content edits collect in a set of cells, while changes to rows, columns, spans or widths raise a
 * flag. Serializing looks at both: it patches the old source if each edited cell has a known range
 * there, and otherwise writes the whole table and pairs cells with ranges again.
 */
import {failure} from "../../../packages/core"
import {sanitizeHtml} from "../sanitize"
import type {GridPosition, TableCell} from "./grid"
import {type HtmlTableSource, readHtmlTable, tableWithoutEmptyLines, withoutEmptyLines} from "./html-source"
import type {CellRange} from "./pipe-rows"
import {type Alignment, moveBeside, type ShowCell, type Step, TableModel} from "./table-model"

/**
 * The least width of a column in pixels: asked for 20, resize writes 48px.
 */
const narrowest = 48

/** What an editor adds to a table's elements. */
const editorAttributes = ["tabindex", "data-row", "data-column", "data-qz-ai-start", "data-qz-ai-end"]
/** Set on rows that are still to be drawn. */
export const undrawnRow = "data-qz-undrawn"
const editorClasses = ["qz-cell-selected", "qz-ai-context-cell"]

/** The cells of a table, but not those of tables in them, in the order of its source. */
export const cellsInSource = (table: HTMLTableElement): TableCell[] =>
  [...table.querySelectorAll<TableCell>(":is(td, th)")].filter(cell => cell.closest("table") === table)

/** A table written as an HTML block. */
export class HtmlTable extends TableModel {
  readonly html = true
  readonly table: HTMLTableElement
  private text: HtmlTableSource
  /** Where the cells that can be written alone stand in the source. */
  private readonly ranges = new Map<TableCell, CellRange>()
  /**
   * Cells edited since the table was last written as a whole. A patch doesn't clear them, because
   * it starts from the same unpatched source each time.
   */
  private readonly edited = new Set<TableCell>()
  private isRestructured = false

  constructor(
    private source: string,
    show?: ShowCell,
  ) {
    super(show)
    const text = readHtmlTable(source)
    if (!text) throw new Error("Invalid HTML table")
    this.text = text
    const template = document.createElement("template")
    template.innerHTML = sanitizeHtml(source.slice(text.from, text.to))
    const table = template.content.querySelector("table")
    if (!table) throw new Error("Invalid HTML table")
    // Pictures begin to load as soon as they are in a page: what the cells hold is shown one by one.
    const sources = cellsInSource(table).map(cell => {
      const {innerHTML} = cell
      cell.replaceChildren()
      return innerHTML
    })
    // The cells are empty by now and keep their order, so the index still leads to each one's
    // HTML.
    this.table = document.importNode(table, true)
    for (const [index, cell] of cellsInSource(this.table).entries()) this.readCell(cell, sources[index]!)
    this.pair()
  }

  /** Finds the source of each cell. Where it would make another cell than the one that shows, there is none. */
  private pair() {
    const cells = cellsInSource(this.table)
    const ranges = this.text.rows.flat()
    this.ranges.clear()
    // With different counts an index could lead to another cell's source. Without ranges, the next
    // edit makes serialize write the whole table.
    if (cells.length !== ranges.length) return
    for (const [index, cell] of cells.entries()) {
      const range = ranges[index]
      if (!range) continue
      const html = this.source.slice(range.from, range.to)
      const value = this.value(cell)
      // The range has to yield this very cell, either as it stands or once it is sanitized.
      // Otherwise a patch could write into the wrong place.
      if (html === value || sanitizeHtml(html) === value) this.ranges.set(cell, range)
    }
  }

  protected display(source: string) {
    return source
  }

  override setCell(cell: TableCell, source: string, render = true) {
    // The constructor sanitizes the table as a whole; HTML that arrives later passes through here
    // before it becomes a value.
    super.setCell(cell, sanitizeHtml(source), render)
  }

  protected changed(cell: TableCell) {
    this.edited.add(cell)
  }

  protected restructured() {
    this.isRestructured = true
  }

  protected setColumnAlignment(_column: number, _alignment: Alignment) {
    // A patch replaces the content of cells and nothing else, so it couldn't carry an alignment.
    this.isRestructured = true
  }

  /** The columns' own elements, one each. */
  private get columns(): HTMLTableColElement[] {
    return [...this.table.querySelectorAll<HTMLTableColElement>(":scope > colgroup > col")]
  }

  override insertColumn(index: number, count = 1) {
    const {columns, table} = this
    // Tables without col elements get none here. An index behind the last one adds the new
    // elements at the end.
    if (columns.length) {
      const added = Array.from({length: count}, () => table.ownerDocument.createElement("col"))
      if (columns[index]) columns[index].before(...added)
      else columns.at(-1)!.after(...added)
    }
    super.insertColumn(index, count)
  }

  override deleteColumn(index: number, count = 1) {
    if (this.grid.width > count)
      for (const column of this.columns.slice(index, index + count)) column.remove()
    super.deleteColumn(index, count)
  }

  override moveColumn(index: number, step: Step) {
    if (!this.canMoveColumn(index, step)) return
    const [column, target] = [this.columns[index], this.columns[index + step]]
    if (column && target) moveBeside(column, target, step)
    super.moveColumn(index, step)
  }

  override merge(a: GridPosition, b: GridPosition) {
    const places = this.grid.between(a, b)
    const cells = new Set(places)
    const isInOnePart = this.grid.rows[a.row]?.parentNode === this.grid.rows[b.row]?.parentNode
    // A hole in the grid can't be merged, nor can rows of different parts, since a rowspan ends
    // with its thead, tbody or tfoot.
    if (cells.has(undefined) || !isInOnePart) throw failure("invalidCells")
    const found = [...cells] as TableCell[]
    const covered = found.reduce((sum, cell) => {
      const {rows, columns} = this.grid.spanOf(cell)
      return sum + rows * columns
    }, 0)
    // A cell that reaches out of the rectangle makes the sum too large. Two places in one column,
    // one of them held by a cell with colspan 2, cover 1 + 2 = 3 places instead of 2.
    if (covered !== places.length) throw failure("cutCells")
    // The places came row by row and a set keeps that order, so the first cell is the top left
    // one, whichever way the corners were given.
    const [first, ...others] = found
    const sources = found.map(cell => this.value(cell)).filter(Boolean)
    for (const cell of others) cell.remove()
    first!.rowSpan = Math.abs(a.row - b.row) + 1
    first!.colSpan = Math.abs(a.column - b.column) + 1
    this.setCell(first!, sources.join("<br>"))
    this.restructure()
  }

  override split(cell: TableCell) {
    const {grid} = this
    const {row, column} = grid.positionOf(cell)
    const {rows, columns} = grid.spanOf(cell)
    if (rows * columns === 1) return
    for (let y = row; y < row + rows; y++) {
      // The first cell that starts further right marks where the new ones go. It is looked up
      // before the row gets any, since the grid throws for cells it doesn't know.
      const behind = [...grid.rows[y]!.cells].find(other => grid.positionOf(other).column > column)
      // The cell itself stays as the first place of its first row. One of 2 rows and 3 columns
      // thus gets 2 new cells beside it and 3 in the row below.
      for (let x = y === row ? 1 : 0; x < columns; x++) {
        const part = this.newCell(cell.localName)
        if (behind) behind.before(part)
        else grid.rows[y]!.append(part)
      }
    }
    cell.removeAttribute("rowspan")
    cell.removeAttribute("colspan")
    this.restructure()
  }

  override resize(column: number, width: number) {
    const pixels = Math.max(narrowest, Math.round(width))
    const {table, grid} = this
    const page = table.ownerDocument
    let group = table.querySelector(":scope > colgroup")
    if (!group) table.prepend((group = page.createElement("colgroup")))
    // The getter queries the table anew on each pass, so the loop ends once there is a col for
    // each column of the grid.
    while (this.columns.length < grid.width) group.append(page.createElement("col"))
    this.columns[column]!.style.width = `${pixels}px`
    for (const {cells} of grid.rows)
      for (const cell of cells)
        if (grid.positionOf(cell).column === column && cell.colSpan === 1)
          cell.dataset.colwidth = String(pixels)
    table.style.tableLayout = "fixed"
    this.isRestructured = true
  }

  /** The table's element as it belongs into the text. `keeps` leaves cells out. */
  private outerHtml(keeps?: (cell: TableCell) => boolean): string {
    const copyOf = (element: Element): Node => {
      const isCell = element.matches("td, th")
      // Parts without cells, such as a colgroup, are copied whole. Cells and what contains them
      // are copied without children, which are then added one by one.
      const copy = element.cloneNode(!isCell && !element.querySelector("td, th")) as HTMLElement
      copy.removeAttribute(undrawnRow)
      if (isCell) {
        for (const name of editorAttributes) copy.removeAttribute(name)
        copy.classList.remove(...editorClasses)
        if (!copy.className) copy.removeAttribute("class")
        copy.innerHTML = this.value(element as TableCell)
      } else if (element.querySelector("td, th"))
        for (const child of element.childNodes) {
          if (!(child instanceof Element)) copy.append(child.cloneNode())
          else if (!keeps || !child.matches("td, th") || keeps(child as TableCell)) copy.append(copyOf(child))
        }
      return copy
    }
    const copy = copyOf(this.table) as HTMLTableElement
    if (keeps) for (const row of [...copy.rows]) if (!row.cells.length) row.remove()
    return tableWithoutEmptyLines(sanitizeHtml(copy.outerHTML))
  }

  private patch(): string {
    let {source} = this
    const ranges = [...this.edited].map(cell => ({cell, ...this.ranges.get(cell)!}))
    // From the last range to the first: a replacement of another length moves only what stands
    // behind it, so the offsets still to come stay right.
    for (const {cell, from, to} of ranges.sort((a, b) => b.from - a.from))
      source = source.slice(0, from) + withoutEmptyLines(this.value(cell)) + source.slice(to)
    return source
  }

  serialize(): string {
    if (!this.isRestructured && [...this.edited].every(cell => this.ranges.has(cell))) return this.patch()
    const {from, to} = this.text
    const html = this.outerHtml()
    // What stands around the table in the block, such as comments, is kept.
    this.source = this.source.slice(0, from) + html + this.source.slice(to)
    // The offsets belong to the old text and must be read again. If that fails, the empty rows
    // leave the cells without ranges, and later edits write the whole table.
    this.text = readHtmlTable(this.source) ?? {from, to: from + html.length, rows: []}
    this.pair()
    this.isRestructured = false
    this.edited.clear()
    return this.source
  }

  protected sourceOf(cells: ReadonlySet<TableCell>): string {
    return this.outerHtml(cell => cells.has(cell))
  }
}
