import type {MarkdownParser} from "."
import {isWikiLinkStart, wikiLinkAt} from "./wiki/link"

/** A paragraph of a pipe table's cell, as it stands in the cell's source. */
export interface CellParagraph {
  from: number
  innerFrom: number
  innerTo: number
  to: number
}

const paragraph = /<p>(.*?)<\/p>/gsy

/** The paragraphs of a cell that consists of nothing else. */
export function cellParagraphs(source: string): CellParagraph[] | undefined {
  const found: CellParagraph[] = []
  let end = 0
  for (const {0: text, index} of source.matchAll(paragraph)) {
    end = index + text.length
    found.push({from: index, innerFrom: index + 3, innerTo: end - 4, to: end})
  }
  return found.length && end === source.length ? found : undefined
}

/** How a pipe table's cell is shown. */
export function renderCellHtml(parser: Pick<MarkdownParser, "inline">, source: string): string {
  const texts = cellParagraphs(source)?.map(({innerFrom, innerTo}) => source.slice(innerFrom, innerTo)) ?? [
    source,
  ]
  return texts.map(text => `<p>${parser.inline(text) || "<br>"}</p>`).join("")
}

/** Escapes the bars that would part cells. Wiki links keep theirs, and so does all text behind an unfinished one. */
export function escapeTablePipes(text: string): string {
  let escaped = ""
  let backslashes = 0
  for (let at = 0; at < text.length; at++) {
    const link = wikiLinkAt(text, at)
    if (link) {
      escaped += text.slice(at, link.to)
      at = link.to - 1
      backslashes = 0
      continue
    }
    if (isWikiLinkStart(text, at)) return escaped + text.slice(at)
    const character = text[at]!
    if (character === "|" && backslashes % 2 === 0) escaped += "\\"
    backslashes = character === "\\" ? backslashes + 1 : 0
    escaped += character
  }
  return escaped
}

/** A table's HTML without what its cells hold: it changes only with the table's structure. */
export function tableSkeletonHtml(table: HTMLTableElement): string {
  const copy = table.cloneNode(true) as HTMLTableElement
  for (const cell of copy.querySelectorAll("td, th")) cell.replaceChildren()
  return copy.outerHTML
}
