import type {SyntaxNode} from "@lezer/common"
import {linkStatusAttributes, referenceAttributes} from "../../../references"
import {embedOfLink, pluginEmbedWidget} from "../../embeds/plugin-embed"
import {LinkEchoWidget} from "../../widgets/link-echo"
import type {InlinePass} from "./pass"

/** Whether a link or image names its address itself: "[text](address)". */
export function hasLinkDestination(text: string) {
  const start = text.lastIndexOf("](")
  return start >= 0 && text.endsWith(")") && text.slice(start + 2, -1).trim() !== ""
}

function linkMark({editor}: InlinePass, href: string, title?: string) {
  const reference = {target: href, syntax: "markdown"} as const
  const attributes = {...referenceAttributes(reference), ...linkStatusAttributes(editor, reference, title)}
  return {class: "qz-link", attributes}
}

/** An address that stands in the text by itself. Some are written without their scheme: "ann@example.org". */
export function decorateAddress(pass: InlinePass, node: SyntaxNode) {
  const {from, to} = node
  const text = pass.text(node)
  const href = pass.cache.href(text) ?? text
  // "@scope/package@1.0.0" names no mailbox.
  const isPath = href.startsWith("mailto:") && pass.state.sliceDoc(from - 1, from) === "/"
  if (!isPath) pass.list.mark(from, to, linkMark(pass, href))
}

/** Marks a link's text and hides its address. A link that leads nowhere safe stays text. */
export function decorateLink(pass: InlinePass, node: SyntaxNode): boolean {
  const {list, cache, tests} = pass
  const text = pass.text(node)
  if (text.startsWith("[^") || !hasLinkDestination(text)) return false
  const href = cache.href(text)
  if (!href?.trim()) return false
  const embed = pass.view === pass.editor.view && embedOfLink(pass.editor, text)
  if (embed && !tests.inSource(node.from, node.to)) {
    if (!pass.isCovered(node.from, node.to))
      list.replace({from: node.from, to: node.to, widget: pluginEmbedWidget(pass.editor, embed, text)})
    return true
  }
  const opening = node.firstChild!
  let closing = opening.nextSibling
  while (closing && closing.name !== "LinkMark") closing = closing.nextSibling
  if (!closing) return false
  const title = node.getChild("LinkTitle")
  list.mark(opening.to, closing.from, linkMark(pass, href, title ? pass.text(title).slice(1, -1) : undefined))
  const shown = pass.isRevealed(node) || tests.inSource(node.from, node.to)
  if (shown) list.widget(node.from, new LinkEchoWidget(href), -1, {qzEcho: true})
  // Blanks around the address and title.
  for (let child = closing; child.nextSibling; child = child.nextSibling)
    list.hideOrMark(shown, child.to, child.nextSibling.from)
  return true
}

/** An address that is the picture itself would fill pages. */
const holdsPicture = /^<?data:image\//i

/**
 * An image that isn't drawn: all of it but the description is marks. In the document it is there as source, in the cells
 * of tables its marks hide as those of links do.
 */
export function decorateImageSource(pass: InlinePass, node: SyntaxNode) {
  const {list, view, editor} = pass
  const opening = node.firstChild
  const closing = opening?.nextSibling
  if (!opening || !closing) return
  let end: SyntaxNode = closing
  while (end.name !== "LinkMark" && end.nextSibling) end = end.nextSibling
  const shown = view === editor.view || pass.isRevealed(node) || !hasLinkDestination(pass.text(node))
  const address = node.getChild("URL")
  const hidden = address && holdsPicture.test(pass.text(address)) ? address : {from: node.to, to: node.to}
  list.hideOrMark(shown, opening.from, opening.to)
  list.hideOrMark(shown, end.from, hidden.from)
  list.hide(hidden.from, hidden.to)
  list.hideOrMark(shown, hidden.to, node.to)
}
