import {isSyntaxEnabled, wikiHref, wikiLinks} from "../../markdown"
import type {TableCell} from "../../markdown/tables"
import {markLinks, setReferenceAttributes, showRenderedText} from "../../references"
import {type CellOwner, mountEmbeds} from "./cell-embeds"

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
    for (const {from, to, path, label, embed} of wikiLinks(text.data).reverse()) {
      const link = document.createElement("a")
      link.className = embed ? "qz-wiki-embedded-link" : "qz-wiki-link"
      link.href = wikiHref(path)
      link.textContent = label
      setReferenceAttributes(link, {target: path, syntax: "wiki"})
      text.splitText(to)
      text.splitText(from).replaceWith(link)
    }
}

/** What ends the pictures and embeds of a cell. */
const contents = new WeakMap<TableCell, (() => void)[]>()

function release(cell: TableCell) {
  for (const stop of contents.get(cell) ?? []) stop()
  contents.delete(cell)
}

/**
 * Shows a cell's HTML with its local pictures and links.
 * @param source what the HTML was made of
 * @param isHtml whether that is HTML itself
 */
export function showCellContent(
  owner: CellOwner,
  cell: TableCell,
  html: string,
  source: string,
  isHtml: boolean,
) {
  const {editor} = owner
  release(cell)
  if (html.includes("<img")) contents.set(cell, [showRenderedText(editor, cell, html)])
  else cell.innerHTML = html
  if (isHtml && html.includes("[[") && isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links"))
    linkWikiText(cell)
  if (!cell.querySelector("a")) return
  contents.set(cell, [...(contents.get(cell) ?? []), ...mountEmbeds(owner, cell, source, isHtml)])
  markLinks(editor, cell)
}

/** Lets the pictures of cells go that are shown no more. */
export function releaseCellContent(rows: HTMLElement) {
  for (const cell of rows.querySelectorAll<TableCell>("td, th")) release(cell)
}
