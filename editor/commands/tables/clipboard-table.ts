// Reading a table from the clipboard: one from a spreadsheet, from a web page or from a document.
import {language} from "@codemirror/language"
import {withLineFeeds} from "../../../packages/core"
import {escapeHtmlText, sanitizeHtml} from "../../markdown"
import {
  cellAsHtml,
  cellAsMarkdown,
  type GridPosition,
  readHtmlTable,
  readTable,
  type TableCell,
} from "../../markdown/tables"
import type {TableView} from "../../visual"
import {withoutNeedlessEscapes} from "../clipboard/escapes"
import {extractHtmlFragment, parseInert} from "../clipboard/fragment"
import {tidyHtml} from "../clipboard/tidy-html"

/** What a cell of the clipboard holds, in the format that it came in. */
type Value = {text: string} | {markdown: string} | {html: string}

type ClipboardTable = Value[][]

const delimiterRow = /^\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?$/

const isPipeTable = (lines: readonly string[]) =>
  lines.length > 1 && delimiterRow.test(lines[1]!) && lines.every(line => line.startsWith("|"))

function valuesOf(source: string, wrap: (value: string) => Value): ClipboardTable {
  const table = readTable(source, {inline: text => text})
  const {grid} = table
  const written = new Set<TableCell>()
  return grid.rows.map((_, row) =>
    Array.from({length: grid.width}, (_, column) => {
      const cell = grid.at(row, column)
      const isFirst = cell && !written.has(cell)
      if (cell) written.add(cell)
      return wrap(isFirst ? table.value(cell) : "")
    }),
  )
}

/** Plain text in which every line has the same number of tabs, and none begins with one. */
function readTabs(lines: readonly string[]): ClipboardTable | undefined {
  const rows = lines.map(line => line.split("\t"))
  const width = rows[0]!.length
  if (width < 2 || rows.some(row => row.length !== width) || lines.every(line => /^\t/.test(line))) return
  return rows.map(row => row.map(text => ({text})))
}

/** Plain text for cells of their own, as many of them a line as its tabs part. */
export const readLines = (text: string): ClipboardTable =>
  text
    .replace(/\n$/, "")
    .split("\n")
    .map(line => line.split("\t").map(text => ({text})))

function readHtml(html: string, plain: string): ClipboardTable | undefined {
  if (!/<table/i.test(html)) return
  const content = parseInert(extractHtmlFragment(html))
  for (const element of content.querySelectorAll("style, meta, title, link")) element.remove()
  const tables = content.querySelectorAll("table")
  const [table] = tables
  if (tables.length !== 1 || !table || table.textContent?.trim() !== content.textContent?.trim()) return
  tidyHtml(content, plain)
  const kept = content.querySelector("table")
  // A single cell is mere text.
  if (!kept) return
  const source = sanitizeHtml(kept.outerHTML).replace(/\s*\n\s*/g, " ")
  return readHtmlTable(source) && valuesOf(source, value => ({html: value.trim()}))
}

/** The table that a clipboard holds, if it holds nothing else. */
export function readClipboardTable(html: string, plain: string): ClipboardTable | undefined {
  const text = withLineFeeds(plain).replace(/^\n+|\n+$/g, "")
  const lines = text.split("\n")
  if (isPipeTable(lines)) return valuesOf(text, markdown => ({markdown}))
  if (readHtmlTable(text)) return valuesOf(text, value => ({html: value}))
  return readHtml(html, plain) ?? (html ? undefined : readTabs(lines))
}

/** Writes a value as the cells of a table want it. */
function sourceFor({model, editor}: TableView, value: Value): string {
  if ("text" in value) return model.html ? escapeHtmlText(value.text) : value.text
  if ("markdown" in value) return model.html ? cellAsHtml(editor.parser, value.markdown) : value.markdown
  if (model.html) return value.html
  return withoutNeedlessEscapes(editor.view.state.facet(language)!, cellAsMarkdown(value.html))
}

/** The first of the marked cells, or the active one. */
function startOf({model, selection}: TableView): GridPosition | undefined {
  const positions = [...selection.cells].map(cell => model.grid.positionOf(cell))
  if (!positions.length) return
  return {
    row: Math.min(...positions.map(({row}) => row)),
    column: Math.min(...positions.map(({column}) => column)),
  }
}

/** Fills the cells from the first chosen one on. */
export function fillCells(table: TableView, values: ClipboardTable): boolean {
  const start = startOf(table)
  if (!start || table.isReadOnly) return false
  const sources = values.map(row => row.map(value => sourceFor(table, value)))
  table.restructure(model => model.fill(start, sources), start)
  return true
}
