import TurndownService from "turndown"
import {wikiLinks} from "../wiki/link"
import {prepareClipboardHtml} from "./clipboard"
import {restoredHtml} from "./elements"
import {markdownEscape} from "./escape"
import {tableToPipeMarkdown} from "./pipe-table"
import {conversionRules} from "./rules"
import {preserveSpaces} from "./spaces"

/** Escapes what stands between a text's wiki links. */
function escapeAroundLinks(text: string): string {
  let escaped = ""
  let end = 0
  for (const {from, to, raw} of wikiLinks(text)) {
    escaped += markdownEscape(text.slice(end, from)) + raw
    end = to
  }
  return escaped + markdownEscape(text.slice(end))
}

/** Tables with cells of nothing but blanks are kept as they came. Answers their HTML. */
function preserveTables(container: Element): string[] {
  const kept = Array.from(container.querySelectorAll("table")).filter(table =>
    Array.from(table.querySelectorAll("td,th")).some(cell => /^\s+$/.test(cell.textContent ?? "")),
  )
  const sources = kept.map(restoredHtml)
  for (const [index, table] of kept.entries()) table.setAttribute("data-qz-preserve-table", String(index))
  return sources
}

/**
 * Turns HTML, of the clipboard or of a table's cell, into Markdown of the program's dialect that shows the same text.
 * @param hasWikiLinks whether wiki links stand in the text as such; a page's double brackets are text
 */
export function convertHtmlToMarkdown(html: string, hasWikiLinks = false): string {
  const container = prepareClipboardHtml(html)
  const restoreSpaces = preserveSpaces(container)
  const preservedTables = preserveTables(container)

  const converter = new TurndownService({
    headingStyle: "atx",
    bulletListMarker: "-",
    codeBlockStyle: "fenced",
    emDelimiter: "*",
    hr: "---",
    preformattedCode: true,
  })
  converter.escape = hasWikiLinks ? escapeAroundLinks : markdownEscape
  const table: TurndownService.Rule = {
    filter: "table",
    replacement(_content, node) {
      const element = node as HTMLTableElement
      const markdown =
        preservedTables[Number(element.getAttribute("data-qz-preserve-table") ?? -1)] ??
        tableToPipeMarkdown(element, convertHtmlToMarkdown) ??
        restoredHtml(element)
      return `\n\n${markdown}\n\n`
    },
  }
  for (const [name, rule] of Object.entries(conversionRules(table))) converter.addRule(name, rule)
  return restoreSpaces(converter.turndown(container)).trimEnd()
}
