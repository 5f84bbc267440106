import type {EditorContext} from "../../context"
import {isSyntaxEnabled, wikiHref, wikiLinks} from "../../markdown"
import type {TableCell} from "../../markdown/tables"
import {markLinks, setReferenceAttributes, showRenderedText} from "../../references"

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
      if (embed) continue
      const link = document.createElement("a")
      link.className = "qz-wiki-link"
      link.href = wikiHref(path)
      link.textContent = label
      setReferenceAttributes(link, {target: path, syntax: "wiki"})
      text.splitText(to)
      text.splitText(from).replaceWith(link)
    }
}

const pictures = new WeakMap<TableCell, () => void>()

/** Shows a cell's HTML with its local pictures and links. */
export function showCellContent(editor: EditorContext, cell: TableCell, html: string, isHtml: boolean) {
  pictures.get(cell)?.()
  pictures.delete(cell)
  if (html.includes("<img")) pictures.set(cell, showRenderedText(editor, cell, html))
  else cell.innerHTML = html
  if (isHtml && html.includes("[[") && isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links"))
    linkWikiText(cell)
  if (cell.querySelector("a")) markLinks(editor, cell)
}

/** Lets the pictures of cells go that are shown no more. */
export function releaseCellContent(table: HTMLTableElement) {
  for (const cell of table.querySelectorAll<TableCell>("td, th")) pictures.get(cell)?.()
}
