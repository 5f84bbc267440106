import {hasEnding} from "../../../packages/core"
import type {EditorContext} from "../../context"
import {serializeWikiLink, type WikiLink} from "../../markdown"
import {MountedBlockWidget, type MountedContent} from "../live-blocks/mounted-block"
import {mountLiveEmbed} from "./live-embed"
import {mountReferenceBlock} from "./reference-block"

/** An embed with another title or path. While the path stays, so does the way in which it is written. */
function rewriteEmbed({raw, path}: WikiLink, title: string, newPath: string): string {
  if (newPath.trim() !== path) return serializeWikiLink(newPath, title, true)
  const target = /^!\[\[(?:\\.|[^\\|])*?(?=\||\]\]$)/.exec(raw)![0]
  const alias = serializeWikiLink("", title, true).slice("![[".length)
  return target + alias
}

/** The plugin that shows files of a kind. */
const pluginFor = ({documentPlugins}: EditorContext, path: string) =>
  documentPlugins.find(({supportedExtensions}) => hasEnding(path, supportedExtensions))

/** Stands for "![[note]]" and shows what is in the note. */
export function wikiEmbedWidget(editor: EditorContext, link: WikiLink) {
  const {path, alias = "", label, raw, width, height} = link
  const content: MountedContent = {
    key: `wiki:${editor.isReadOnly()}:${editor.preferences.locale}`,
    className: "qz-wiki-widget",
    mount(view, element, range) {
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
      return mountReferenceBlock(editor, view, element, block, range)
    },
  }
  return new MountedBlockWidget(editor, raw, content)
}
