import {readHtmlTag} from "../html-tags"
import type {CellRange} from "./pipe-rows"

/** An HTML block that holds one table and, around it, nothing but blanks and comments. */
export interface HtmlTableSource {
  /** The table's element. */
  from: number
  to: number
  /** Where the content of the cells stands, row by row; nothing for a cell that isn't closed. */
  rows: (CellRange | undefined)[][]
}

/** Spans may name far more places than a table has cells: one cell could fill the memory. */
const mostPlaces = 100_000
const widestSpan = 1000

const structure = /^(?:table|thead|tbody|tfoot|tr|td|th|caption|colgroup|col)$/

const spanIn = (tag: string, name: "rowspan" | "colspan") =>
  Math.max(1, Number(new RegExp(`\\b${name}\\s*=\\s*["']?\\s*(\\d+)`, "i").exec(tag)?.[1] ?? 1))

interface Span {
  row: number
  rows: number
  columns: number
}

/** Reads the tags of a table that begins at an offset. */
class TableScan {
  readonly rows: (CellRange | undefined)[][] = []
  readonly spans: Span[] = []
  to = -1
  private depth = 0
  /** Start of the open cell's content. */
  private cell = -1
  private inCaption = false

  constructor(
    private readonly source: string,
    readonly from: number,
  ) {}

  /** Answers false when something stands between the cells that is no part of a table. */
  run(): boolean {
    const {source} = this
    for (let at = this.from; at < source.length && this.to < 0; ) {
      const tag = readHtmlTag(source, at)
      if (tag) {
        if (!this.read(at, tag)) return false
        at = tag.end
        continue
      }
      const isComment = source.startsWith("<!--", at)
      const next = isComment ? endOfComment(source, at) : nextTag(source, at + 1)
      if (!isComment && !this.isInText && source.slice(at, next).trim()) return false
      at = next
    }
    return this.to >= 0 && !source.slice(endOfComments(source, this.to)).trim()
  }

  private get isInText() {
    return this.depth > 1 || this.cell >= 0 || this.inCaption
  }

  private read(
    start: number,
    {name, end, closing, selfClosing}: NonNullable<ReturnType<typeof readHtmlTag>>,
  ) {
    if (name === "table") {
      this.depth += closing ? -1 : 1
      if (!this.depth) this.to = end
      return this.depth !== 2 || closing || this.isInCell
    }
    if (this.depth > 1) return true
    if (!structure.test(name)) return this.isInText
    if (name === "caption") this.inCaption = !closing
    else if (name === "tr" && !closing) {
      this.cell = -1
      this.rows.push([])
    } else if (name === "td" || name === "th")
      return closing ? this.closeCell(start) : this.openCell(start, end, selfClosing)
    return true
  }

  private get isInCell() {
    return this.cell >= 0 || this.inCaption
  }

  private openCell(start: number, end: number, selfClosing: boolean) {
    const row = this.rows.at(-1)
    if (!row) return false
    row.push(undefined)
    const tag = this.source.slice(start, end)
    this.spans.push({
      row: this.rows.length - 1,
      rows: spanIn(tag, "rowspan"),
      columns: spanIn(tag, "colspan"),
    })
    // The browser takes no notice of the slash.
    this.cell = selfClosing ? Number.MAX_SAFE_INTEGER : end
    return true
  }

  private closeCell(start: number) {
    const row = this.rows.at(-1)
    if (row && this.cell >= 0 && this.cell <= start) row[row.length - 1] = {from: this.cell, to: start}
    this.cell = -1
    return true
  }

  get places() {
    const height = this.rows.length
    return this.spans.reduce(
      (sum, {row, rows, columns}) => sum + Math.min(rows, height - row) * Math.min(columns, widestSpan),
      0,
    )
  }
}

function endOfComment(source: string, at: number) {
  const end = source.indexOf("-->", at + 4)
  return end < 0 ? source.length : end + 3
}

function nextTag(source: string, at: number) {
  const next = source.indexOf("<", at)
  return next < 0 ? source.length : next
}

/** The offset behind blanks and comments. */
function endOfComments(source: string, from: number): number {
  let at = from
  for (;;) {
    at += /^\s*/.exec(source.slice(at))![0].length
    if (!source.startsWith("<!--", at)) return at
    at = endOfComment(source, at)
  }
}

/** Reads an HTML block as a table; nothing when it holds anything else, or more than a table can show. */
export function readHtmlTable(source: string): HtmlTableSource | undefined {
  const from = endOfComments(source, 0)
  const first = readHtmlTag(source, from)
  if (first?.name !== "table" || first.closing) return
  const scan = new TableScan(source, from)
  if (!scan.run() || !scan.spans.length || scan.places > mostPlaces) return
  return {from, to: scan.to, rows: scan.rows}
}

/** Where the cells of an HTML table stand in its source. */
const htmlTableCellRanges = (source: string): (CellRange | undefined)[][] => readHtmlTable(source)?.rows ?? []

/** The end of a line that stands behind an empty one. */
const emptyLineEnd = /(?<=\n[ \t]*)\n/g

/** Writes a cell's HTML without empty lines: Markdown ends an HTML block at them. */
export const withoutEmptyLines = (html: string) => html.replace(emptyLineEnd, "&#10;")

/** The same for a whole table: between its cells nothing has to stand for them. */
export function tableWithoutEmptyLines(html: string): string {
  if (!/\n[ \t]*\n/.test(html)) return html
  let written = ""
  let end = 0
  for (const range of htmlTableCellRanges(html).flat()) {
    if (!range) continue
    written +=
      html.slice(end, range.from).replace(emptyLineEnd, "") +
      withoutEmptyLines(html.slice(range.from, range.to))
    end = range.to
  }
  return written + html.slice(end).replace(emptyLineEnd, "")
}
