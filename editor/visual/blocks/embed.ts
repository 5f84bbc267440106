import {isSyntaxEnabled, wikiLinkAt} from "../../markdown"
import {wikiEmbedWidget} from "../embeds/wiki-embed"
import type {BlockKind} from "./pass"

/** A paragraph that is only an embed: the file that it embeds. */
export const embedBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "paragraph" || !isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links")) return false
  const link = wikiLinkAt(state.sliceDoc(from, to), 0)
  if (!link?.embed || link.to !== to - from) return false
  if (!pass.showsSource(block)) list.replace({from, to, widget: wikiEmbedWidget(editor, link)})
  return true
}
