/*
 * Writes a table as a pipe table if its cells fit, and otherwise answers nothing, so that the
 * caller can fall back to HTML. Each cell goes through the given converter as a document of its
 * own, and the first row serves as the header.
 */
import {joinCells, writePipeRow} from "../tables/pipe-rows"
import {unusedMarker} from "./spaces"

const blocks = "table,caption,ul,ol,pre,blockquote,h1,h2,h3,h4,h5,h6,[data-qz-html-source]"

const alignOf = (cell: Element) => cell.getAttribute("align") || "left"

/**
 * Alignment belongs to the whole column in a pipe table, so a cell that differs from its header
 * rules the table out.
 */
const fitsCell = (cell: HTMLTableCellElement, header: HTMLTableCellElement) =>
  cell.rowSpan === 1 &&
  cell.colSpan === 1 &&
  cell.querySelectorAll("p,div").length < 2 &&
  !/^\s+$/.test(cell.textContent ?? "") &&
  alignOf(cell) === alignOf(header)

const delimiters: Record<string, string> = {left: ":---", center: ":---:", right: "---:"}

/**
 * A table as a pipe table; nothing when it holds what a pipe table can't.
 * @param convert turns the HTML of a cell into Markdown
 */
export function tableToPipeMarkdown(
  table: HTMLTableElement,
  convert: (html: string) => string,
): string | undefined {
  const rows = Array.from(table.rows, row => Array.from(row.cells))
  const [headers] = rows
  if (!headers?.length || table.hasAttribute("data-qz-preserve-table") || table.querySelector(blocks)) return
  const isRegular = (row: HTMLTableCellElement[]) =>
    row.length === headers.length && row.every((cell, column) => fitsCell(cell, headers[column]!))
  if (!rows.every(isRegular)) return

  const cellText = (cell: HTMLTableCellElement) => {
    const copy = cell.cloneNode(true) as HTMLTableCellElement
    // The converter would turn a br into a Markdown line break. An unused marker passes through it
    // as text and becomes <br> afterwards.
    const marker = unusedMarker(cell.innerHTML, "\ue003", "\ue004")
    for (const lineBreak of copy.querySelectorAll("br")) lineBreak.replaceWith(marker)
    return convert(copy.innerHTML).replaceAll(marker, "<br>").replace(/\n/g, "<br>")
  }
  const [head, ...body] = rows.map(row => writePipeRow(row.map(cellText)))
  const delimiterRow = headers.map(cell => delimiters[cell.getAttribute("align") ?? ""] ?? "---")
  return [head, joinCells(delimiterRow), ...body].join("\n")
}
