// Office programs and web pages write much in HTML that means something else, or nothing. What is meant is made plain.
import {withLineFeeds} from "../../../packages/core"
import {readCode} from "./page-code"

function unwrap(element: Element) {
  element.replaceWith(...element.childNodes)
}

const styleOf = (element: Element) => element.getAttribute("style") ?? ""

/** Anchors beside headings, without a text to click on, or to edit them with. */
function removeHeadingTools(content: DocumentFragment) {
  for (const tool of content.querySelectorAll(".mw-editsection")) tool.remove()
  for (const link of content.querySelectorAll("a"))
    if (!link.textContent?.trim() && !link.querySelector("img")) link.remove()
}

/** Office programs name pictures by files of their own, which are gone soon. */
function removePassingPictures(content: DocumentFragment) {
  for (const picture of content.querySelectorAll('img[src^="file:" i]')) picture.remove()
}

/** Formatting that is said by styles alone; bold elements that aren't bold only hold a copied text together. */
function readTextStyles(content: DocumentFragment) {
  for (const element of content.querySelectorAll("b, strong"))
    if (/font-weight:\s*(?:normal|400)/.test(styleOf(element))) unwrap(element)
  const tags: [style: RegExp, tag: string, within: string][] = [
    [/font-weight:\s*(?:bold|[6-9]00)/, "strong", "b, strong, th, h1, h2, h3, h4, h5, h6, pre"],
    [/font-style:\s*italic/, "em", "i, em, pre"],
    [/text-decoration[^;]*line-through/, "del", "s, del, strike, pre"],
  ]
  for (const span of content.querySelectorAll("span[style]"))
    for (const [style, tag, within] of tags) {
      if (!style.test(styleOf(span)) || span.closest(within)) continue
      const formatted = document.createElement(tag)
      formatted.append(...span.childNodes)
      span.append(formatted)
    }
}

const block = "p, div, ul, ol, table, pre, blockquote, h1, h2, h3, h4, h5, h6"

/** Emphasis and links around whole blocks, which Markdown only knows within one: they go into each of them. */
function formatEachBlock(content: DocumentFragment) {
  const holders = `${block}, li, th, td`
  for (const element of content.querySelectorAll("a, b, strong, i, em, del, s, strike, u")) {
    const blocks = [...element.querySelectorAll(holders)]
    if (!blocks.length) continue
    for (const each of blocks) {
      const isLink = element.matches("a")
      const isFormatted = each.matches(isLink ? "pre" : "pre, th, h1, h2, h3, h4, h5, h6")
      const isEmpty = !each.textContent?.trim() && !(isLink && each.querySelector("img"))
      if (isFormatted || isEmpty || each.querySelector(holders)) continue
      const format = element.cloneNode(false) as Element
      format.append(...each.childNodes)
      each.append(format)
    }
    unwrap(element)
  }
}

/** Items around a list with nothing else in them: what is copied from within a list on begins with those. */
function removeEmptyItems(content: DocumentFragment) {
  for (const item of content.querySelectorAll("li")) {
    const [list, ...others] = item.children
    if (list?.matches("ul, ol") && !others.length && item.textContent === list.textContent)
      item.replaceWith(...list.children)
  }
}

/** Lists that stand beside the item that they belong to, not in it. */
function nestLists(content: DocumentFragment) {
  for (const list of content.querySelectorAll(":is(ul, ol) > :is(ul, ol)")) {
    const item = list.previousElementSibling
    if (item?.matches("li")) item.append(list)
    else unwrap(list)
  }
}

/** Bullets that stand each in a list of its own. */
function joinLists(content: DocumentFragment) {
  for (const list of content.querySelectorAll("ul + ul")) {
    const before = list.previousElementSibling!
    let between = before.nextSibling
    while (between !== list && !between!.textContent!.trim()) between = between!.nextSibling
    if (between !== list) continue
    before.append(...list.childNodes)
    list.remove()
  }
}

/** What web pages put beside code to copy it with, and the bar that it stands on. */
function removeCodeButtons(content: DocumentFragment) {
  const besideCode = "pre + button, pre + div button, button:has(+ pre), div:has(+ pre) button"
  for (const button of content.querySelectorAll(`pre button, ${besideCode}`)) {
    let bar = button
    if (button.closest("pre")?.querySelector("code"))
      while (!bar.parentElement!.querySelector("code")) bar = bar.parentElement!
    bar.remove()
  }
}

/** Line breaks between blocks, also as lines of their own: in Markdown, blocks stand apart anyway. */
function removeLooseBreaks(content: DocumentFragment) {
  for (const lineBreak of content.querySelectorAll("br")) {
    const {previousElementSibling: before, nextElementSibling: after, parentElement: line} = lineBreak
    const isBetween = line?.previousSibling && line.nextSibling
    if (isBetween && line.matches("p, div") && line.childNodes.length === 1) line.remove()
    else if (before?.matches(block) && (!after || after.matches(block))) lineBreak.remove()
  }
}

interface OfficeItem {
  paragraph: Element
  level: number
  ordered: boolean
}

/** A word processor's list item: a paragraph that begins with its marker as text. */
function officeItem(paragraph: Element | null): OfficeItem | undefined {
  const level = paragraph && /mso-list:\s*l\d+\s+level(\d+)/.exec(styleOf(paragraph))?.[1]
  const marker = paragraph?.querySelector('[style*="mso-list:Ignore"]')
  if (!level || !marker) return
  return {paragraph, level: Number(level), ordered: /^\s*\(?\w+[.)]/.test(marker.textContent ?? "")}
}

function readOfficeLists(content: DocumentFragment) {
  for (const first of content.querySelectorAll('p[style*="mso-list"]')) {
    let item = first.isConnected || content.contains(first) ? officeItem(first) : undefined
    /** The lists that are open, the outermost first. */
    const open: {level: number; ordered: boolean; list: Element}[] = []
    while (item) {
      const {paragraph, level, ordered} = item
      const next = officeItem(paragraph.nextElementSibling)
      while (open.length && open.at(-1)!.level > level) open.pop()
      const current = open.at(-1)
      if (current?.level !== level || current.ordered !== ordered) {
        if (current?.level === level) open.pop()
        const list = document.createElement(ordered ? "ol" : "ul")
        const parent = open.at(-1)?.list.lastElementChild
        if (parent) parent.append(list)
        else paragraph.before(list)
        open.push({level, ordered, list})
      }
      const entry = document.createElement("li")
      paragraph.querySelector('[style*="mso-list:Ignore"]')?.remove()
      entry.append(...paragraph.childNodes)
      open.at(-1)!.list.append(entry)
      paragraph.remove()
      item = next
    }
  }
}

const alignmentOf = (cell: Element) =>
  cell.getAttribute("align") ?? /text-align:\s*(left|center|right)/.exec(styleOf(cell))?.[1]

/** Markdown aligns whole columns; spreadsheets align each cell by what it holds. */
function alignColumns(content: DocumentFragment) {
  for (const table of content.querySelectorAll("table")) {
    for (const column of table.querySelectorAll("colgroup, col")) column.remove()
    const rows = [...table.rows]
    for (const cell of rows.flatMap(row => [...row.cells]))
      if (!cell.textContent?.trim() && !cell.children.length) cell.replaceChildren()
    for (let index = 0; index < (rows[0]?.cells.length ?? 0); index++) {
      const cells = rows.flatMap(row => row.cells[index] ?? [])
      const alignments = new Set(
        cells
          .slice(1)
          .filter(cell => cell.textContent?.trim())
          .map(alignmentOf),
      )
      const [alignment] = alignments.size === 1 ? alignments : [undefined]
      for (const cell of cells) {
        cell.style.textAlign = ""
        if (alignment) cell.setAttribute("align", alignment)
        else cell.removeAttribute("align")
      }
    }
  }
}

/** Spreadsheets copy even a single cell as a table; what is meant is its text. */
function unwrapSingleCell(content: DocumentFragment) {
  const cells = content.querySelectorAll("td, th")
  const table = cells[0]?.closest("table")
  if (cells.length === 1 && table && table.textContent?.trim() === content.textContent?.trim())
    table.replaceWith(...cells[0]!.childNodes)
}

/** Spreadsheets let a long text run on over the empty cells beside it, and write them as one. */
function partRunOnCells(content: DocumentFragment) {
  for (const cell of content.querySelectorAll<HTMLTableCellElement>('td[style*="mso-ignore:colspan"]')) {
    cell.after(...Array.from({length: cell.colSpan - 1}, () => document.createElement("td")))
    cell.removeAttribute("colspan")
  }
}

/** @param plain the text that came with it */
export function tidyHtml(content: DocumentFragment, plain = "") {
  removeCodeButtons(content)
  readCode(content, withLineFeeds(plain))
  // Before styles are read: a marker's own style isn't the item's.
  readOfficeLists(content)
  nestLists(content)
  joinLists(content)
  removeEmptyItems(content)
  removePassingPictures(content)
  removeHeadingTools(content)
  readTextStyles(content)
  formatEachBlock(content)
  // After the elements that held blocks together are gone.
  removeLooseBreaks(content)
  unwrapSingleCell(content)
  partRunOnCells(content)
  alignColumns(content)
}
