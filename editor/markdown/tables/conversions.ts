import {escapeHtmlText} from "../escape-html"
import {convertHtmlToMarkdown} from "../html-to-markdown"
import {sanitizeHtml} from "../sanitize"
import {wikiLinks} from "../wiki/link"
import {renderCellHtml} from "./cell-source"
import type {TableCell} from "./grid"
import type {HtmlTable} from "./html-table"
import {joinCells, writePipeRow} from "./pipe-rows"
import type {PipeTable} from "./pipe-table"
import type {TableParser} from "./table-model"

/** Stands for a wiki link while the text around it is rendered. */
const placeholder = (index: number) => `\ue010${index}\ue011`
const placeholders = /\ue010(\d+)\ue011/g

/** Writes on each formula what it was made from. */
function nameFormulas(html: string): string {
  if (!html.includes("katex")) return html
  const template = document.createElement("template")
  template.innerHTML = html
  for (const formula of template.content.querySelectorAll<HTMLElement>(".katex, .katex-error")) {
    const tex = formula.querySelector("annotation")?.textContent ?? formula.textContent
    formula.dataset.qzMathSource = `$${tex}$`
  }
  return template.innerHTML
}

/** The HTML cell that shows what a pipe cell does, and can become that cell again. */
export function cellAsHtml(parser: TableParser, source: string): string {
  const links = wikiLinks(source)
  let text = ""
  let end = 0
  for (const [index, {from, to}] of links.entries()) {
    text += source.slice(end, from) + placeholder(index)
    end = to
  }
  const html = nameFormulas(renderCellHtml(parser, text + source.slice(end)))
  return html.replace(placeholders, (_match, index) => escapeHtmlText(links[Number(index)]?.raw ?? ""))
}

export function tableAsHtml(table: PipeTable, parser: TableParser): string {
  const rows = table.grid.rows.map(({cells}) =>
    Array.from(cells, cell => {
      const html = cellAsHtml(parser, table.value(cell))
      const {localName, style} = cell
      return `<${localName} style="text-align: ${style.textAlign || "left"}">${html}</${localName}>`
    }).join(""),
  )
  return sanitizeHtml(`<table><tbody>${rows.map(row => `<tr>${row}</tr>`).join("")}</tbody></table>`)
}

/** A cell's HTML as the Markdown of a pipe cell. Its paragraphs are lines, without empty ones between them. */
export const cellAsMarkdown = (html: string): string =>
  convertHtmlToMarkdown(html, true)
    .trim()
    .replace(/ *\n\n?/g, "<br>")

const delimiters: Record<string, string> = {center: ":---:", right: "---:"}

/**
 * A merged cell keeps its text in the first of its places.
 * @param tidy gets the Markdown of each cell
 */
export function tableAsMarkdown(table: HtmlTable, tidy = (markdown: string) => markdown): string {
  const {grid} = table
  const written = new Set<TableCell>()
  const textAt = (row: number, column: number) => {
    const cell = grid.at(row, column)
    if (!cell || written.has(cell)) return ""
    written.add(cell)
    return tidy(cellAsMarkdown(table.value(cell)))
  }
  const columns = Array.from({length: grid.width}, (_, column) => column)
  const [head, ...body] = grid.rows.map((_, row) => writePipeRow(columns.map(column => textAt(row, column))))
  const delimiterRow = joinCells(
    columns.map(column => delimiters[grid.at(0, column)?.style.textAlign ?? ""] ?? "---"),
  )
  return [head, delimiterRow, ...body].join("\n")
}
