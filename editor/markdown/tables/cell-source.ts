import {skipCodeSpan} from "../html-tags"
import type {MarkdownParser} from "../parser"
import {isWikiLinkStart, type WikiLink, wikiLinkAt, wikiLinks} from "../wiki/link"

/** A paragraph of a pipe table's cell, as it stands in the cell's source. */
interface CellParagraph {
  from: number
  innerFrom: number
  innerTo: number
  to: number
}

const paragraph = /<p>(.*?)<\/p>/gsy

/** The paragraphs of a cell that consists of nothing else. */
export function cellParagraphs(source: string): CellParagraph[] | undefined {
  if (!source.startsWith("<p>")) return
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
  if (!text.includes("|")) return text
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

const escapeEveryBar = (text: string) => text.replaceAll("|", "\\|")

/**
 * A cell's text as it stands in its row. The renderer takes one backslash away from every bar, in code too, where
 * another one would show.
 */
export function writeCell(text: string): string {
  if (!text.includes("|")) return text
  let written = ""
  for (let at = 0; at < text.length; ) {
    const character = text[at]!
    const link: WikiLink | undefined = wikiLinkAt(text, at)
    const end = link?.to ?? (character === "`" ? skipCodeSpan(text, at) : at + (character === "\\" ? 2 : 1))
    const part = text.slice(at, end)
    written += link || character === "\\" ? part : escapeEveryBar(part)
    at = end
  }
  return written
}

/** The text of a cell that stands so in its row: bars without the backslashes that keep them from parting cells. */
export function readCell(source: string): string {
  if (!source.includes("\\|")) return source
  const links = wikiLinks(source)
  return source.replace(/\\\|/g, (found, at: number) =>
    links.some(({from, to}) => from <= at && to > at) ? found : "|",
  )
}

/** Escapes what would begin code or a wiki link, but has no end in the text. */
export function escapeOpenings(text: string): string {
  let escaped = ""
  for (let at = 0; at < text.length; ) {
    const character = text[at]!
    const link = wikiLinkAt(text, at)
    const run = /^`*/.exec(text.slice(at))![0]
    const end =
      link?.to ?? (run ? skipCodeSpan(text, at) : Math.min(text.length, at + (character === "\\" ? 2 : 1)))
    const isOpen = run ? end === at + run.length : !link && isWikiLinkStart(text, at)
    const part = text.slice(at, end)
    escaped += !isOpen ? part : run ? run.replaceAll("`", "\\`") : part.replace(/^!?/, "$&\\")
    at = end
  }
  return escaped
}
