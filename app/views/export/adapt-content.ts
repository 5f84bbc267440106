import {showAsOnPage} from "../../../editor/preview/as-on-page"
import {i18n} from "../../i18n"
import {useEditorPreferencesStore} from "../../stores"

/** Lines of code or rows of a table that may not fit on what is left of a page. */
const LONG_BLOCK = 20
/** Columns of a table that fit on a page only in small letters. */
const WIDE_TABLE = 8
/** Letters that find room beside each other on a page, with the small ones of wide tables, and beside each column. */
const LINE = {normal: 68, small: 90, padding: 3}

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

/** What can't be parted over two lines: all but Chinese and its like. */
const words = /[^\s\u2e80-\uffef]+/g

const longestWord = (text: string) =>
  Math.max(0, ...Array.from(text.matchAll(words), ([word]) => word.length))

/** Whether all words of a table stay whole on a page. */
function fits(table: HTMLTableElement, letters: number) {
  if (table.querySelector("img, svg, [colspan]")) return false
  const columns: number[] = []
  for (const {cells} of table.rows)
    for (const [index, {textContent}] of [...cells].entries())
      columns[index] = Math.max(columns[index] ?? 0, longestWord(textContent))
  return columns.reduce((sum, longest) => sum + longest + LINE.padding, 0) <= letters
}

/** On paper a table can't be scrolled: its letters become smaller, or its words are divided. */
function fitTables(page: Document) {
  for (const table of page.querySelectorAll("table")) {
    const columns = table.rows[0]?.cells.length ?? 0
    const isWide = columns >= WIDE_TABLE
    if (isWide) table.classList.add("wide")
    if (fits(table, isWide ? LINE.small : LINE.normal)) continue
    table.classList.add("divided")
    table.style.setProperty("--columns", String(columns))
  }
}

/** Makes of a rendered document what its reader sees in the editor, and what fits on pages. */
export function adaptContent(page: Document) {
  const {completedTaskStrikethrough, showImageCaptions} = useEditorPreferencesStore()
  const locale = i18n.global.locale.value
  showAsOnPage(page, {locale, completedTaskStrikethrough, showImageCaptions})
  nameFootnotes(page)
  scaleDrawings(page)
  divideLongBlocks(page)
  fitTables(page)
}
