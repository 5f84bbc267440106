import {readHtmlTag, skipCodeSpan} from "../html-tags"
import {wikiLinkAt} from "../wiki/link"
import {cellParagraphs} from "./cell-source"

/** A line break inside a pipe cell that isn't simply "<br>". */
export interface CellBreak {
  /** Offset of the line feed. */
  at: number
  markup: string
}

/** A pipe cell's source as text to write in: its line breaks are real ones. */
export interface CellText {
  text: string
  breaks: CellBreak[]
  /** Whether the cell consists of paragraphs. */
  hasParagraphs: boolean
}

export const lineBreak = "<br>"
export const paragraphBreak = "</p><p>"

/** The line breaks of a text, as ranges of their tags. Those in code are text. */
function lineBreakTags(text: string) {
  const tags: {from: number; to: number}[] = []
  for (let at = 0; at < text.length; ) {
    const character = text[at]
    const tag = readHtmlTag(text, at)
    if (tag?.name === "br") tags.push({from: at, to: tag.end})
    if (character === "\\") at += 2
    else if (character === "`") at = skipCodeSpan(text, at)
    else at = tag?.end ?? wikiLinkAt(text, at)?.to ?? at + 1
  }
  return tags
}

/** @param readsBreaks whether "<br>" is a line break under the syntax options */
export function readCellText(source: string, readsBreaks = true): CellText {
  const paragraphs = cellParagraphs(source)
  const parts = paragraphs?.map(({innerFrom, innerTo}) => source.slice(innerFrom, innerTo)) ?? [source]
  const breaks: CellBreak[] = []
  let text = ""
  for (const [index, part] of parts.entries()) {
    if (index) {
      breaks.push({at: text.length, markup: paragraphBreak})
      text += "\n"
    }
    let end = 0
    for (const {from, to} of readsBreaks && part.includes("<") ? lineBreakTags(part) : []) {
      text += part.slice(end, from)
      const markup = part.slice(from, to)
      if (markup !== lineBreak) breaks.push({at: text.length, markup})
      text += "\n"
      end = to
    }
    text += part.slice(end)
  }
  return {text, breaks, hasParagraphs: paragraphs !== undefined}
}

export function writeCellText({text, breaks, hasParagraphs}: CellText): string {
  const markups = new Map(breaks.map(({at, markup}) => [at, markup]))
  const source = text.replace(/\n/g, (_found, at: number) => markups.get(at) ?? lineBreak)
  return hasParagraphs ? `<p>${source}</p>` : source
}
