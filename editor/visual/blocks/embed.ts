import {parsePluginEmbed} from "../../agent/references"
import {isSyntaxEnabled, wikiLinkAt} from "../../markdown"
import {embedOfLink, pluginEmbedWidget} from "../embeds/plugin-embed"
import {wikiEmbedWidget} from "../embeds/wiki-embed"
import type {BlockKind} from "./pass"

const pluginLanguages = ["folivant-plugin", "qz-plugin"]
const loneLink = /^\[(?:\\.|[^\\\]])*\]\((?:<[^<>\n]*>|[^\s()<>]*)(?:\s[^()\n]*)?\)$/

/** A paragraph that is only an embed: the file that it embeds. */
export const embedBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {from, to} = block
  if (!pass.isParagraphWith("![[", block) || !isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links"))
    return false
  const link = wikiLinkAt(state.sliceDoc(from, to), 0)
  if (!link?.embed || link.to !== to - from) return false
  if (!pass.showsSource(block)) list.replace({from, to, widget: wikiEmbedWidget(editor, link)})
  return true
}

/** A plugin's file, which stands in a link of its own, or in a fence as older notes have it. */
export const pluginBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {language = "", content = "", from, to} = block
  const isFence = pluginLanguages.includes(language)
  if (!isFence && !pass.isParagraphWith("[", block)) return false
  const text = state.sliceDoc(from, to)
  const embed = isFence
    ? parsePluginEmbed(content)
    : loneLink.test(text)
      ? embedOfLink(editor, text)
      : undefined
  if (!embed) return false
  if (!pass.showsSource(block))
    list.replace({from, to, widget: pluginEmbedWidget(editor, embed, text)}, isFence)
  return true
}
