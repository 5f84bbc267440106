/*
 * Keeps a pipe table as an HTML table without spans, next to the marks of its delimiter row. Each
 * edit notes that the text has changed and drops the cached lines it makes stale; serializing
 * returns the source untouched until then, and afterwards joins the lines, writing those that
 * aren't cached. Cells that pad short rows are remembered, so that such rows can be written short
 * again. When the source changes from outside, reread swaps just the body rows that differ, or
 * answers nothing if the head, the marks or the width no longer fit.
 */
import {cellParagraphs, readCell, renderCellHtml} from "./cell-source"
import type {TableCell} from "./grid"
import {joinCells, splitPipeRow, writePipeRow} from "./pipe-rows"
import {type Alignment, type ShowCell, type Step, TableModel, type TableParser} from "./table-model"

const delimiters: Record<Alignment, string> = {left: ":---", center: ":---:", right: "---:"}

/**
 * A colon at the end decides: "--:" is right and ":-:" center, while "---", ":--" and a missing
 * mark all count as left.
 */
function alignmentOf(delimiter = ""): Alignment {
  if (!delimiter.endsWith(":")) return "left"
  return delimiter.startsWith(":") ? "center" : "right"
}

function readLines(source: string) {
  const [head = "", delimiters = "", ...lines] = source.split("\n")
  // Blank lines make no rows, so they are gone once the table is written anew.
  const body = lines.filter(line => line.trim()).map(splitPipeRow)
  const cells = splitPipeRow(head)
  const width = Math.max(cells.length, ...body.map(({length}) => length))
  return {head: cells, delimiters: splitPipeRow(delimiters), body, width}
}

/** A pipe table: a head row, a row of alignment marks, and body rows. */
export class PipeTable extends TableModel {
  readonly html = false
  readonly table: HTMLTableElement
  /** The marks below the head, as written. */
  private delimiters: string[]
  /** Cells that a row doesn't have in the text, since it is shorter than others. */
  private readonly missing = new WeakSet<TableCell>()
  /** The lines of rows that haven't changed since they were last written. */
  private readonly lines = new WeakMap<HTMLTableRowElement, string>()
  private hasChanged = false

  constructor(
    private source: string,
    private readonly parser: TableParser,
    show?: ShowCell,
  ) {
    super(show)
    const {delimiters, head, body, width} = readLines(source)
    // Has to be set before the rows are made, since newRows takes the alignment of each cell from
    // it.
    this.delimiters = delimiters
    const rows = document.createElement("tbody")
    rows.append(...this.newRows("th", [head], width), ...this.newRows("td", body, width))
    this.table = document.createElement("table")
    this.table.append(rows)
  }

  private newRows(cellName: "th" | "td", texts: readonly string[][], width: number): HTMLTableRowElement[] {
    const empty = document.createElement("tr")
    for (let column = 0; column < width; column++) {
      const cell = document.createElement(cellName)
      cell.style.textAlign = alignmentOf(this.delimiters[column])
      empty.append(cell)
    }
    return texts.map(cells => {
      const row = empty.cloneNode(true) as HTMLTableRowElement
      for (const [column, cell] of [...row.cells].entries()) {
        this.readCell(cell, readCell(cells[column] ?? ""))
        // In a table of width 3, the row "| a |" gets two such cells and is still written with
        // one.
        if (column >= cells.length) this.missing.add(cell)
      }
      return row
    })
  }

  override reread(source: string): readonly HTMLTableRowElement[] | undefined {
    const {delimiters, head, body, width} = readLines(source)
    const [headRow, ...rows] = this.grid.rows
    const isSame = (row: HTMLTableRowElement, cells: readonly string[]) => {
      const texts = this.textsOf(row)
      // The lengths count too: a row that ends in an empty cell differs from one that lacks it.
      return texts.length === cells.length && cells.every((cell, column) => readCell(cell) === texts[column])
    }
    const isSameHead = isSame(headRow!, head) && delimiters.join() === this.delimiters.join()
    if (!isSameHead || width !== this.grid.width) return
    const shorter = Math.min(rows.length, body.length)
    let start = 0
    while (start < shorter && isSame(rows[start]!, body[start]!)) start++
    let end = 0
    // The limit keeps a row from counting at both ends. If rows "a", "a" become "a", "a", "a",
    // start is 2 and end stays 0, so one row is added.
    while (end < shorter - start && isSame(rows.at(-1 - end)!, body.at(-1 - end)!)) end++

    const gone = rows.slice(start, rows.length - end)
    ;(rows[start - 1] ?? headRow!).after(...this.newRows("td", body.slice(start, body.length - end), width))
    for (const row of gone) row.remove()
    this.source = source
    // The table now matches the new source, which serialize can return as it is.
    this.hasChanged = false
    this.forgetGrid()
    return gone
  }

  protected display(source: string) {
    // Thousands of paragraphs would be styled anew whenever a line comes or goes on the page.
    return cellParagraphs(source) ? renderCellHtml(this.parser, source) : this.parser.inline(source)
  }

  protected changed(cell: TableCell) {
    // From now on the cell is part of its row, even if its new text is empty. Missing cells before
    // it are then written as empty ones.
    this.missing.delete(cell)
    this.lines.delete(cell.parentNode as HTMLTableRowElement)
    this.hasChanged = true
  }

  protected setColumnAlignment(column: number, alignment: Alignment) {
    // The cached lines stay valid, since alignment stands in the delimiter row alone.
    this.delimiters[column] = delimiters[alignment]
    this.hasChanged = true
  }

  /** The first row is the head, whichever row that is now. */
  protected restructured() {
    this.hasChanged = true
    for (const [index, row] of this.grid.rows.entries()) {
      this.lines.delete(row)
      // Works on a copy of the list, because renaming replaces cells in the live one.
      for (const cell of [...row.cells]) this.rename(cell, index ? "td" : "th")
    }
  }

  private rename(cell: TableCell, name: string) {
    if (cell.localName === name) return
    // An element's name can't change, so a new one takes over the attributes, the content, the
    // value and the place among the missing cells.
    const renamed = this.table.ownerDocument.createElement(name) as TableCell
    for (const {name, value} of cell.attributes) renamed.setAttribute(name, value)
    renamed.append(...cell.childNodes)
    this.readCell(renamed, this.value(cell))
    if (this.missing.has(cell)) this.missing.add(renamed)
    cell.replaceWith(renamed)
  }

  override insertColumn(index: number, count = 1) {
    // The marks may be fewer than the columns. With one mark and three columns, a splice at 2
    // would put the new mark at 1.
    this.fillDelimiters()
    this.delimiters.splice(index, 0, ...Array<string>(count).fill("---"))
    super.insertColumn(index, count)
    for (const {cells} of this.grid.rows)
      for (const cell of [...cells].slice(index, index + count)) cell.style.textAlign = "left"
  }

  override deleteColumn(index: number, count = 1) {
    if (this.grid.width > count) this.delimiters.splice(index, count)
    super.deleteColumn(index, count)
  }

  override moveColumn(index: number, step: Step) {
    if (!this.canMoveColumn(index, step)) return
    this.fillDelimiters()
    const [moved] = this.delimiters.splice(index, 1)
    this.delimiters.splice(index + step, 0, moved!)
    super.moveColumn(index, step)
  }

  override insertRow(index: number, count = 1) {
    // Taken before the rows are added, while the height still tells where an index behind the end
    // leads.
    const at = Math.min(index, this.grid.height)
    super.insertRow(index, count)
    for (const {cells} of this.grid.rows.slice(at, at + count))
      for (const [column, cell] of [...cells].entries())
        cell.style.textAlign = alignmentOf(this.delimiters[column])
  }

  private fillDelimiters() {
    for (let column = 0; column < this.grid.width; column++) this.delimiters[column] ??= "---"
  }

  /** The texts of a row, without the cells at its end that it never had. */
  private textsOf(row: HTMLTableRowElement): string[] {
    const cells = [...row.cells]
    const last = cells.findLastIndex(cell => !this.missing.has(cell))
    // At least one cell remains, even if the row has none of its own.
    return cells.slice(0, Math.max(1, last + 1)).map(cell => this.value(cell).trim())
  }

  private lineOf(row: HTMLTableRowElement): string {
    let line = this.lines.get(row)
    // The cache starts empty, so the first change to a table has all its rows written in the
    // uniform spacing, not just the edited one.
    if (line === undefined) this.lines.set(row, (line = writePipeRow(this.textsOf(row))))
    return line
  }

  private delimiterRow(columns: number) {
    // An empty mark, as a blank delimiter line gives, also becomes "---".
    return joinCells(Array.from({length: columns}, (_, column) => this.delimiters[column] || "---"))
  }

  serialize(): string {
    if (!this.hasChanged) return this.source
    const [head, ...body] = this.grid.rows
    // Counts the head's own cells, not the grid's width: a pipe table needs as many marks as its
    // head has cells, though body rows may be longer.
    const delimiterRow = this.delimiterRow(this.textsOf(head!).length)
    return [this.lineOf(head!), delimiterRow, ...body.map(row => this.lineOf(row))].join("\n")
  }

  protected sourceOf(cells: ReadonlySet<TableCell>): string {
    const {grid} = this
    // Without spans, a cell's index is its column. Sorting needs the comparison, as the default
    // one would put 10 before 2.
    const columns = [...new Set([...cells].map(cell => cell.cellIndex))].sort((a, b) => a - b)
    // The first row with a chosen cell becomes the head. Places in the chosen rows and columns
    // that weren't chosen themselves are left empty.
    const [head, ...body] = grid.rows
      .filter(row => [...row.cells].some(cell => cells.has(cell)))
      .map(row =>
        writePipeRow(
          columns.map(column => (cells.has(row.cells[column]!) ? this.value(row.cells[column]!) : "")),
        ),
      )
    return [head, joinCells(columns.map(column => this.delimiters[column] || "---")), ...body].join("\n")
  }
}
