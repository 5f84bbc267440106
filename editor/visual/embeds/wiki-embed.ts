import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {serializeWikiLink, type WikiLink} from "../../markdown"
import {routeReferenceOpen} from "../../references"
import type {TextRange} from "../../syntax"
import {editorTexts} from "../../texts"
import {openEditDialog} from "../dialogs/edit-dialog"
import {MountedBlockWidget, type MountedContent} from "../live-blocks/mounted-block"
import {mountLiveEmbed} from "./live-embed"
import {createReferenceCard} from "./reference-card"

/** An embed with another title or path. While the path stays, so does the way in which it is written. */
function rewriteEmbed({raw, path}: WikiLink, title: string, newPath: string): string {
  if (newPath.trim() !== path) return serializeWikiLink(newPath, title, true)
  const target = /^!\[\[(?:\\.|[^\\|])*?(?=\||\]\]$)/.exec(raw)![0]
  const alias = serializeWikiLink("", title, true).slice("![[".length)
  return target + alias
}

function mountCard(
  editor: EditorContext,
  view: EditorView,
  element: HTMLElement,
  link: WikiLink,
  range: () => TextRange,
) {
  const {path, alias = "", label, raw, width, height} = link
  const {locale} = editor.preferences
  const texts = editorTexts(locale).references
  const isReadOnly = editor.isReadOnly()
  let closeDialog: (() => void) | undefined
  const replace = (text: string) => {
    const {from, to} = range()
    return editor.replaceRange(from, to, text, raw)
  }
  const card = createReferenceCard({
    source: raw,
    isReadOnly,
    locale,
    onEdit() {
      closeDialog ??= openEditDialog({
        title: texts.edit,
        locale,
        fields: [
          {name: "title", label: texts.name, value: alias},
          {name: "path", label: texts.path, value: path, required: true},
        ],
        save: ({title, path}) => (replace(rewriteEmbed(link, title, path)) ? undefined : texts.changed),
        onClose() {
          closeDialog = undefined
          view.focus()
        },
      })
    },
    onRemove() {
      if (replace("")) view.focus()
    },
    onOpen: () => routeReferenceOpen(editor, {target: path, syntax: "wiki"}),
  })
  element.classList.add("qz-wiki-card", "qz-plugin-reference", "qz-plugin-block")
  element.setAttribute("aria-label", label)
  element.append(card.root)
  const embed = {target: path, syntax: "wiki" as const, width, height}
  const stop = mountLiveEmbed(editor, card.body, embed, () => view.requestMeasure())
  return () => {
    stop()
    closeDialog?.()
  }
}

/** Stands for "![[note]]" and shows what is in the note. */
export function wikiEmbedWidget(editor: EditorContext, link: WikiLink) {
  const content: MountedContent = {
    key: `wiki:${editor.isReadOnly()}:${editor.preferences.locale}`,
    className: "qz-wiki-widget",
    mount: (view, element, range) => mountCard(editor, view, element, link, range),
  }
  return new MountedBlockWidget(editor, link.raw, content)
}
