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

/** The lines of a table that has nothing but numbers beside them. */
function linesOf(table: HTMLTableElement): string[] | undefined {
  const rows = Array.from(table.rows, ({cells}) => [...cells])
  const hasOnlyLines = rows.every(row => {
    const line = row.pop()
    return line && isCode(line) && row.every(cell => /^[\s\d]*$/.test(cell.textContent!))
  })
  if (hasOnlyLines)
    return Array.from(table.rows, ({cells}) => laidOutText([...cells].at(-1)!).replace(/\n$/, ""))
}

/** Makes code of all that shows as such, with its line breaks as text. */
export function readCode(content: DocumentFragment) {
  for (const table of content.querySelectorAll("table")) {
    const lines = linesOf(table)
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
