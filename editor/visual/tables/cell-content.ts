import {isSyntaxEnabled, type WikiLink, wikiHref} from "../../markdown"
import type {TableCell} from "../../markdown/tables"
import {markLinks, setReferenceAttributes, showRenderedText} from "../../references"
import {type CellOwner, mountEmbeds} from "./cell-embeds"
import {replaceWikiLinks} from "./wiki-source"

function linkTo({path, label, embed}: WikiLink) {
  const link = document.createElement("a")
  link.className = embed ? "qz-wiki-embedded-link" : "qz-wiki-link"
  link.href = wikiHref(path)
  link.textContent = label
  setReferenceAttributes(link, {target: path, syntax: "wiki"})
  return link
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
    replaceWikiLinks(cell, linkTo)
  if (!cell.querySelector("a")) return
  contents.set(cell, [...(contents.get(cell) ?? []), ...mountEmbeds(owner, cell, source, isHtml)])
  markLinks(editor, cell)
}

/** Lets the pictures of cells go that are shown no more. */
export function releaseCellContent(rows: HTMLElement) {
  for (const cell of rows.querySelectorAll<TableCell>("td, th")) release(cell)
}
