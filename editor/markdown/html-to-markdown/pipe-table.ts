import {unusedMarker} from "./spaces"

const blocks = "table,caption,ul,ol,pre,blockquote,h1,h2,h3,h4,h5,h6,[data-qz-html-source]"

const alignOf = (cell: Element) => cell.getAttribute("align") || "left"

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
 * @param escapePipes whether "|" in a cell may be escaped; else it makes the table unfit
 */
export function pipeTable(
  table: HTMLTableElement,
  convert: (html: string) => string,
  escapePipes: boolean,
): string | undefined {
  const rows = Array.from(table.rows, row => Array.from(row.cells))
  const [headers] = rows
  if (!headers?.length || table.hasAttribute("data-qz-preserve-table") || table.querySelector(blocks)) return
  const isRegular = (row: HTMLTableCellElement[]) =>
    row.length === headers.length && row.every((cell, column) => fitsCell(cell, headers[column]!))
  if (!rows.every(isRegular)) return

  const cellText = (cell: HTMLTableCellElement) => {
    const copy = cell.cloneNode(true) as HTMLTableCellElement
    const marker = unusedMarker(cell.innerHTML, "\ue003", "\ue004")
    for (const lineBreak of copy.querySelectorAll("br")) lineBreak.replaceWith(marker)
    const text = convert(copy.innerHTML).replaceAll(marker, "<br>").replace(/\n/g, "<br>")
    return escapePipes ? text.replace(/(?<!\\)\|/g, "\\|") : text
  }
  const texts = rows.map(row => row.map(cellText))
  if (!escapePipes && texts.some(row => row.some(text => text.includes("|")))) return
  const line = (cells: string[]) => `| ${cells.join(" | ")} |`
  const delimiterRow = headers.map(cell => delimiters[cell.getAttribute("align") ?? ""] ?? "---")
  const [first = [], ...others] = texts
  return [first, delimiterRow, ...others].map(line).join("\n")
}
