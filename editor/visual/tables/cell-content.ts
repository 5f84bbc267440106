import type {EditorContext} from "../../context"
import {isSyntaxEnabled, wikiHref, wikiLinks} from "../../markdown"
import type {TableCell} from "../../markdown/tables"
import {markLinks, setReferenceAttributes, showRenderedText} from "../../references"
import {mountLiveEmbed} from "../embeds/live-embed"

/** Elements whose text is no Markdown, or a link already. */
const literal = "code, pre, a, .katex"

/** Turns the wiki links that stand in a cell's text into links. */
function linkWikiText(cell: TableCell) {
  const texts = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT)
  const found: Text[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.data.includes("[[") && !text.parentElement!.closest(literal)) found.push(text)
  }
  for (const text of found)
    for (const {from, to, path, label, embed, width, height} of wikiLinks(text.data).reverse()) {
      const link = document.createElement("a")
      link.className = embed ? "qz-wiki-embedded-link" : "qz-wiki-link"
      if (width) link.dataset.wikiWidth = String(width)
      if (height) link.dataset.wikiHeight = String(height)
      link.href = wikiHref(path)
      link.textContent = label
      setReferenceAttributes(link, {target: path, syntax: "wiki"})
      text.splitText(to)
      text.splitText(from).replaceWith(link)
    }
}

/** Shows what the embeds of a cell refer to. */
function mountEmbeds(editor: EditorContext, cell: TableCell) {
  const links = cell.querySelectorAll<HTMLElement>("a.qz-wiki-embedded-link")
  return Array.from(links, link => {
    const {wikiPath: target = "", wikiWidth, wikiHeight} = link.dataset
    const container = document.createElement("div")
    container.className = "qz-wiki-nested-embed"
    link.replaceWith(container)
    const size = {width: Number(wikiWidth) || undefined, height: Number(wikiHeight) || undefined}
    return mountLiveEmbed(editor, container, {target, syntax: "wiki", ...size}, () =>
      editor.view.requestMeasure(),
    )
  })
}

/** What ends the pictures and embeds of a cell. */
const contents = new WeakMap<TableCell, (() => void)[]>()

function release(cell: TableCell) {
  for (const stop of contents.get(cell) ?? []) stop()
  contents.delete(cell)
}

/** Shows a cell's HTML with its local pictures and links. */
export function showCellContent(editor: EditorContext, cell: TableCell, html: string, isHtml: boolean) {
  release(cell)
  if (html.includes("<img")) contents.set(cell, [showRenderedText(editor, cell, html)])
  else cell.innerHTML = html
  if (isHtml && html.includes("[[") && isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links"))
    linkWikiText(cell)
  if (!cell.querySelector("a")) return
  contents.set(cell, [...(contents.get(cell) ?? []), ...mountEmbeds(editor, cell)])
  markLinks(editor, cell)
}

/** Lets the pictures of cells go that are shown no more. */
export function releaseCellContent(table: HTMLTableElement) {
  for (const cell of table.querySelectorAll<TableCell>("td, th")) release(cell)
}
