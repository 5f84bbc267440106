import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {serializeWikiLink, type WikiLink, withoutAlias} from "../../markdown"
import {MountedBlockWidget, type MountedContent} from "../live-blocks/mounted-block"
import {mountLiveEmbed} from "./live-embed"
import {mountReferenceBlock} from "./reference-block"
import {pluginFor} from "./render-embed"

/** An embed with another title or path. While the path stays, so does the way in which it is written. */
function rewriteEmbed(link: WikiLink, title: string, newPath: string): string {
  if (newPath.trim() !== link.path) return serializeWikiLink(newPath, title, true)
  return withoutAlias(link) + serializeWikiLink("", title, true).slice("![[".length)
}

/** Shows what is in the note that an embed names, in a card. Answers what takes it away. */
export function mountWikiEmbedCard(
  editor: EditorContext,
  view: EditorView,
  element: HTMLElement,
  link: WikiLink,
  replace: (text: string) => boolean,
) {
  const {path, alias = "", label, raw, width, height} = link
  element.classList.add("qz-wiki-card")
  const embed = {target: path, syntax: "wiki" as const, width, height}
  const block = {
    source: raw,
    label,
    icon: pluginFor(editor, path)?.icon(),
    title: alias,
    path,
    reference: embed,
    rewrite: (title: string, path: string) => rewriteEmbed(link, title, path),
    mount: (body: HTMLElement) => mountLiveEmbed(editor, body, embed, () => view.requestMeasure()),
  }
  return mountReferenceBlock(editor, view, element, block, replace)
}

/** Stands for "![[note]]". */
export function wikiEmbedWidget(editor: EditorContext, link: WikiLink) {
  const content: MountedContent = {
    key: `wiki:${!editor.acceptsResults}:${editor.preferences.locale}`,
    className: "qz-wiki-widget",
    mount: (view, element, replace) => mountWikiEmbedCard(editor, view, element, link, replace),
  }
  return new MountedBlockWidget(editor, link.raw, content)
}
