// Web pages show code in many ways: each line as a block or a table's row, with numbers beside it.
import {laidOutText} from "./laid-out-text"

/** Whether blanks and line breaks count in an element, as they do in code. */
function keepsBlanks(element: Element): boolean {
  const source = element.closest('pre, [style*="white-space"]')
  return source?.nodeName === "PRE" || /white-space[-a-z]*:\s*pre/.test(source?.getAttribute("style") ?? "")
}

const isCode = (cell: Element) => {
  const pre = cell.querySelector("pre")
  return pre ? pre.textContent!.trim() === cell.textContent!.trim() : keepsBlanks(cell)
}

/** Whether the plain text of the page has lines with all their blanks. Not every browser copies the styles that say so. */
const showsBlanks = (lines: readonly string[], plain: string) =>
  lines.some(line => /^\t| {2}/.test(line)) &&
  lines.every(line => [`\n${line}`, `\t${line}`].some(text => `\n${plain}`.includes(text)))

/** The lines of a table that has nothing but numbers beside them. */
function linesOf(table: HTMLTableElement, plain: string): string[] | undefined {
  const rows = Array.from(table.rows, ({cells}) => [...cells])
  const cells = rows.flatMap(row => row.pop() ?? [])
  const hasOnlyLines =
    cells.length === rows.length && rows.flat().every(cell => /^[\s\d]*$/.test(cell.textContent!))
  if (!hasOnlyLines) return
  const lines = cells.map(cell => laidOutText(cell).replace(/\n$/, ""))
  if (cells.every(isCode) || showsBlanks(lines, plain)) return lines
}

/**
 * Makes code of all that shows as such, with its line breaks as text.
 * @param plain the page's text beside the HTML
 */
export function readCode(content: DocumentFragment, plain: string) {
  for (const table of content.querySelectorAll("table")) {
    const lines = linesOf(table, plain)
    if (!lines?.length) continue
    const code = document.createElement("pre")
    code.textContent = lines.join("\n")
    table.replaceWith(code)
  }
  for (const pre of content.querySelectorAll("pre")) {
    const code = pre.querySelector(":scope > code:only-child") ?? pre
    code.textContent = laidOutText(code)
    // A cell has no place for a block.
    if (pre.closest("td, th") && !code.textContent.includes("\n")) {
      const words = document.createElement("code")
      words.textContent = code.textContent
      pre.replaceWith(words)
    }
  }
}
