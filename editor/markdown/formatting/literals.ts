// What stands within a line and holds no marks, whatever signs are in it.
import {skipCodeSpan} from "../html-tags"
import {inlineMathEnd} from "../math/inline"
import {wikiLinkAt} from "../wiki/link"

const footnoteMark = /\[\^[^\]\n]{1,999}\]/y

function footnoteMarkEnd(text: string, offset: number): number | undefined {
  footnoteMark.lastIndex = offset
  return footnoteMark.test(text) ? footnoteMark.lastIndex : undefined
}

/** Whether the sign at an offset belongs to a footnote's mark: "[^1]". */
export const isFootnoteSign = (text: string, offset: number) =>
  text[offset] === "^" && text[offset - 1] === "[" && footnoteMarkEnd(text, offset - 1) !== undefined

/**
 * The offset behind the escaped character, code, formula, footnote mark or wiki link that begins at an offset.
 * @param math whether "$x$" is a formula
 */
export function literalEnd(text: string, offset: number, end: number, math: boolean): number | undefined {
  switch (text[offset]) {
    case "\\":
      return offset + 2
    case "`":
      return skipCodeSpan(text, offset)
    case "$":
      return math ? inlineMathEnd(text, offset, end) : undefined
    case "!":
    case "[":
      return footnoteMarkEnd(text, offset) ?? wikiLinkAt(text, offset)?.to
  }
}
