import {nameProperties} from "../../../editor/texts/name-properties"
import {i18n} from "../../i18n"

/** Lines of code or rows of a table that may not fit on what is left of a page. */
const LONG_BLOCK = 20
/** Columns of a table that fit on a page only in small letters. */
const WIDE_TABLE = 8

/** Shows the kind of an alert as the editor does, in place of its mark. */
function nameAlerts(page: Document) {
  for (const {firstChild} of page.querySelectorAll("blockquote.qz-alert > p:first-child"))
    if (firstChild?.nodeType === Node.TEXT_NODE)
      firstChild.textContent = firstChild.textContent!.replace(
        /^\s*\[!(\w)(\w*)\]/,
        (_, first: string, rest: string) => first.toUpperCase() + rest.toLowerCase(),
      )
}

/** Shows the names of footnotes as their references do: without marks. */
function nameFootnotes(page: Document) {
  for (const name of page.querySelectorAll(".qz-footnote-definition-marker"))
    name.textContent = name.textContent!.replace(/^\[\^(.*)\]:$/, "$1.")
}

/** Drawings shrink with the page. */
function scaleDrawings(page: Document) {
  for (const drawing of page.querySelectorAll(".qz-export-diagram svg[width][height]:not([viewBox])"))
    drawing.setAttribute("viewBox", `0 0 ${drawing.getAttribute("width")} ${drawing.getAttribute("height")}`)
}

/** Long blocks may go on over the page's end: moved to the next page, they would leave this one half empty. */
function divideLongBlocks(page: Document) {
  for (const block of page.querySelectorAll("table, pre")) {
    const length = block.matches("pre")
      ? block.textContent!.split("\n").length
      : block.querySelectorAll("tr").length
    if (length > LONG_BLOCK) block.classList.add("long")
  }
}

function narrowWideTables(page: Document) {
  for (const table of page.querySelectorAll("table")) {
    const columns = table.rows[0]?.cells.length ?? 0
    if (columns < WIDE_TABLE) continue
    table.classList.add("wide")
    table.style.setProperty("--columns", String(columns))
  }
}

/** Makes of a rendered document what its reader sees in the editor, and what fits on pages. */
export function adaptContent(page: Document) {
  nameAlerts(page)
  nameProperties(page, i18n.global.locale.value)
  nameFootnotes(page)
  scaleDrawings(page)
  divideLongBlocks(page)
  narrowWideTables(page)
}
