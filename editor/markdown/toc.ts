import {escapeHtmlText} from "./escape-html"
import {headingAsRead} from "./heading-labels"

export interface TocEntry {
  /** 1 to 6. */
  level: number
  text: string
  href: string
  /** The heading's id, where the link's target alone doesn't tell which heading is meant. */
  id?: string
}

/** Whether a paragraph stands for the document's table of contents. */
export const isTocMarker = (paragraph: string) => /^\[toc\]$/i.test(paragraph)

const escapeText = (text: string) => escapeHtmlText(text).replaceAll("'", "&#39;")

/** The HTML of a table of contents. Entries are numbered by their levels: 1, 1.1, 1.2, 2. */
export function renderTocHtml(entries: TocEntry[]): string {
  let counters: number[] = []
  const lines = entries.map(({level, text, href, id}) => {
    if (counters.length < level) while (counters.length < level) counters.push(1)
    else {
      counters = counters.slice(0, level)
      counters[level - 1]!++
    }
    const target = id === undefined ? "" : ` data-qz-heading-id="${escapeText(id)}"`
    return (
      `<div class="outline-line hover-underline" style="padding-left:${level * 20}px">` +
      `<a class="outline-text" href="${escapeText(href)}"${target}>${counters.join(".")}. ${escapeText(headingAsRead(text))}</a></div>`
    )
  })
  return `<nav class="qz-toc toc-node">${lines.join("") || '<span class="toc-placeholder">[TOC]</span>'}</nav>`
}
