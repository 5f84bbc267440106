/*
 * Looks for markers first and goes through the headings only if there is one. The contents are
 * rendered once, and each marker's children give way to a token with that same HTML.
 */
import type {StateCore} from "markdown-it"
import {headingSlug} from "../heading-slug"
import {isTocMarker, renderTocHtml} from "../toc"
import {htmlToken} from "./html-token"

/** Replaces a paragraph that is only "[toc]" by the document's table of contents. */
export function tableOfContents(state: StateCore) {
  const {tokens} = state
  const places = tokens.filter(({type, content}) => type === "inline" && isTocMarker(content.trim()))
  if (!places.length) return
  const entries = tokens.flatMap((token, index) => {
    if (token.type !== "heading_open") return []
    // A heading's text is in the inline token right behind its opening one; a tag "h2" gives level
    // 2.
    const text = tokens[index + 1]!.content
    return {level: Number(token.tag.slice(1)), text, href: `#${headingSlug(text)}`}
  })
  const html = renderTocHtml(entries)
  for (const place of places) place.children = [htmlToken(state, html)]
}
