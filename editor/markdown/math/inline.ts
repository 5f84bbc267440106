import type {InlineContext, MarkdownConfig} from "@lezer/markdown"
import {wikiLinkAt} from "../wiki/link"

/**
 * The end of the formula between dollar signs that begins at an offset: "$x$". A blank inside the dollars, a digit after
 * them or one more dollar beside them makes it text: "$5 and $6".
 */
export function inlineMathEnd(text: string, start: number, end = text.length): number | undefined {
  if (text[start] !== "$" || text[start - 1] === "$" || start + 1 >= end || /[$\s]/.test(text[start + 1]!))
    return
  let close = text.indexOf("$", start + 1)
  while (close > 0 && text[close - 1] === "\\") close = text.indexOf("$", close + 1)
  if (close < 0 || close >= end || /\s/.test(text[close - 1]!) || /[\d$]/.test(text[close + 1] ?? "")) return
  return close + 1
}

const [exclamation, dollar, bracket] = [33, 36, 91]

/** Up to where a text has been read as a wiki link, in which dollars are part of a name. */
const wikiLinkEnds = new WeakMap<InlineContext, number>()

/** Makes a node of a formula within a line: no sign in it marks anything. */
export const InlineMath: MarkdownConfig = {
  defineNodes: ["InlineMath"],
  parseInline: [
    {
      name: "InlineMath",
      before: "Escape",
      parse(cx, next, position) {
        const {text, offset} = cx
        const start = position - offset
        if (next === exclamation || next === bracket) {
          const link = wikiLinkAt(text, start)
          if (link) wikiLinkEnds.set(cx, link.to)
        }
        if (next !== dollar || start < (wikiLinkEnds.get(cx) ?? 0)) return -1
        const end = inlineMathEnd(text, start)
        return end ? cx.addElement(cx.elt("InlineMath", position, offset + end)) : -1
      },
    },
  ],
}
