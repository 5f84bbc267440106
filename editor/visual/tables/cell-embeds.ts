// Files that the cells of a table embed.
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {escapeHtmlText, wikiLinkAt, wikiLinks} from "../../markdown"
import type {TableCell, TableModel} from "../../markdown/tables"
import {mountWikiEmbedCard} from "../embeds/wiki-embed"

/** The table that a cell belongs to. */
export interface CellOwner {
  readonly editor: EditorContext
  readonly view: EditorView
  readonly model: TableModel
  write(): void
}

const code = /(?<!`)(`+)(?!`).*?(?<!`)\1(?!`)|<(code|pre)\b.*?<\/\2>/gis

/** The embeds of a cell's source. Those in code are text. */
const embedsIn = (source: string) =>
  wikiLinks(source.replace(code, literal => " ".repeat(literal.length))).filter(({embed}) => embed)

function decodeHtml(html: string) {
  const template = document.createElement("template")
  template.innerHTML = html
  return template.content.textContent
}

/** Shows what the embeds of a cell refer to, each in a card. Answers what takes them away. */
export function mountEmbeds(owner: CellOwner, cell: TableCell, source: string, isHtml: boolean) {
  const {editor, view} = owner
  const embeds = embedsIn(source)
  const places = cell.querySelectorAll("a.qz-wiki-embedded-link")
  return Array.from(places).flatMap((place, index) => {
    const raw = embeds[index]?.raw ?? ""
    const link = wikiLinkAt(isHtml ? decodeHtml(raw) : raw, 0)
    if (!link) return []
    const replace = (text: string) => {
      const {model} = owner
      const current = model.value(cell)
      const embed = embedsIn(current)[index]
      if (embed?.raw !== raw || editor.isReadOnly()) return false
      const written = isHtml ? escapeHtmlText(text) : text
      model.setCell(cell, current.slice(0, embed.from) + written + current.slice(embed.to))
      owner.write()
      return true
    }
    const widget = document.createElement("span")
    widget.className = "qz-plugin-widget"
    const card = document.createElement("div")
    card.tabIndex = 0
    widget.append(card)
    place.replaceWith(widget)
    return mountWikiEmbedCard(editor, view, card, link, replace)
  })
}
