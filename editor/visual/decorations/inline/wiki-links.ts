/*
 * Walks the visible lines of a pass, finds the wiki links in them and shows each as a widget or as
 * marked source. Links that are covered already or begin in a literal are passed over; the others
 * are claimed on the pass before anything is drawn for them.
 */
import {type WikiLink, wikiHref, wikiLinks} from "../../../markdown"
import {writtenLinkAttributes} from "../../../references"
import type {TextRange} from "../../../syntax"
import {wikiEmbedWidget} from "../../embeds/wiki-embed"
import {WikiLinkWidget} from "../../widgets/wiki-link"
import {overlapping} from "../overlapping"
import type {InlinePass} from "./pass"

function showSource(pass: InlinePass, link: WikiLink, {from, to}: TextRange) {
  const {editor, list} = pass
  if (!pass.enabled("wiki_links")) return list.mark(from, to, {class: "qz-wiki-literal"})
  const target = !link.embed && {
    "data-qz-wiki": "true",
    "data-href": wikiHref(link.path),
    "data-wiki-label": link.label,
    "data-wiki-path": link.path,
    ...writtenLinkAttributes(editor, {target: link.path, syntax: "wiki"}),
  }
  list.mark(from, to, {class: "qz-wiki-source", attributes: target || undefined})
  const brackets = {class: "qz-wiki-marker qz-source-marker"}
  // An embed opens with ![[ and so has three signs, a plain link two; both close with two.
  list.mark(from, from + (link.embed ? 3 : 2), brackets)
  list.mark(to - 2, to, brackets)
}

/** Wiki links away from the caret show their label, embeds what they embed, but for those in a cell that is open. */
export function decorateWikiLinks(pass: InlinePass) {
  const {editor, list, tests, view} = pass
  const isInCell = view !== editor.view
  const enabled = pass.enabled("wiki_links")
  for (const line of pass.lines) {
    if (!line.text.includes("[[")) continue
    const literals = pass.literalsOn(line)
    for (const link of wikiLinks(line.text)) {
      const from = line.from + link.from
      const to = line.from + link.to
      // Only the first character is looked up, so a link that begins before a literal is still
      // taken.
      if (pass.isCovered(from, to) || overlapping(literals, from, from + 1).length) continue
      pass.claimed.add({from, to})
      // endOn goes by the real selection, so the origin of visual-line moves opens no link here.
      const isRevealed = link.embed ? isInCell : tests.endOn(from, to)
      if (!enabled || isRevealed || tests.inSource(from, to)) showSource(pass, link, {from, to})
      else if (link.embed) list.replace({from, to, widget: wikiEmbedWidget(editor, link)})
      else {
        list.replace({from, to, widget: new WikiLinkWidget(editor, link)})
        list.glue(from, to)
      }
    }
  }
}
