// Web pages show code in many ways: each line as a block or a table's row, with numbers beside it and its language above.
import {findFenceLanguage} from "../../syntax/languages"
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

/** A part of a page with text that stands by itself, not in a line. */
const isBeside = (node: Node) =>
  !node.textContent!.trim() ||
  (node instanceof Element && /^(?:DIV|P|UL|OL|HEADER|FIGCAPTION)$/.test(node.nodeName))

/** The code in a block, where nothing stands beside it but names and buttons. */
function onlyCode(pre: Element): Element | undefined {
  const [code, ...others] = pre.querySelectorAll("code")
  if (!code || others.length) return
  for (let node: Element = code; node !== pre; node = node.parentElement!) {
    const isAlone = [...node.parentElement!.childNodes].every(other => other === node || isBeside(other))
    if (!isAlone) return
  }
  return code
}

const languageClass =
  /(?:(?:^|\s)(?:lang(?:uage)?|highlight(?:-source)?)-|brush:\s*|^highlight\s+(?!highlight))([\w+#-]+)/

/** The language that a page names on its code, or on what that stands in. */
function languageOf(pre: Element, code: Element): string | undefined {
  const places = [code, pre, pre.parentElement, pre.parentElement?.parentElement]
  const names = places.map(place => languageClass.exec(place?.className ?? "")?.[1])
  return names.find(name => name && findFenceLanguage(name))
}

/** As far out from its code a page may put the language's name above it, and as long as that is with all beside it. */
const farthestLabel = 4
const longestLabel = 100

/** Takes the name of a language away that stands above a block of code, with the buttons beside it. */
function takeLabel(pre: Element): string | undefined {
  let place: Element | null = pre
  for (let depth = 0; place && !place.previousElementSibling && depth < farthestLabel; depth++)
    place = place.parentElement
  const label = place?.previousElementSibling
  if (label?.nodeName !== "DIV" || label.textContent!.length > longestLabel) return
  const copy = label.cloneNode(true) as Element
  for (const button of copy.querySelectorAll("button")) button.remove()
  const name = copy.textContent!.trim().toLowerCase()
  if (!findFenceLanguage(name)) return
  label.remove()
  return name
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
    const code = onlyCode(pre) ?? pre
    const label = takeLabel(pre)
    const language = languageOf(pre, code) ?? label
    code.textContent = laidOutText(code)
    if (code !== pre) pre.replaceChildren(code)
    if (language) pre.lang = language
    // A cell has no place for a block.
    if (pre.closest("td, th") && !code.textContent.includes("\n")) {
      const words = document.createElement("code")
      words.textContent = code.textContent
      pre.replaceWith(words)
    }
  }
}
