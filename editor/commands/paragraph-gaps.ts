// Text right above or below a paragraph belongs to it. What becomes a paragraph needs blank lines there.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isBlankQuoteLine, isList, isListItem, outward, quotePrefix} from "../syntax"
import {blockBelow, neighbourOf} from "./deletion/neighbours"

/** What parts two paragraphs whose lines begin alike. */
export const paragraphBreak = (prefix: string) => `\n${prefix.trimEnd()}\n${prefix}`

/** What parts a block that comes in at a position from what follows there. Often an empty line does already. */
export function breakBehind({doc}: EditorState, position: number, prefix: string): string {
  const {number, to} = doc.lineAt(position)
  if (doc.sliceString(position, to).trim()) return paragraphBreak(prefix)
  const isParted = number < doc.lines && isBlankQuoteLine(doc.line(number + 1).text)
  return isParted ? "" : `\n${prefix.trimEnd()}`
}

/** The blank line to put before a block's first line; "" where one stands there or none is needed. */
export function gapAbove({doc}: EditorState, block: SyntaxNode): string {
  const line = doc.lineAt(block.from)
  // A list in a quote can end with the blank line itself.
  if (line.number > 1 && isBlankQuoteLine(doc.line(line.number - 1).text)) return ""
  const above = neighbourOf(block, -1)
  return above && doc.lineAt(above.to).number === line.number - 1
    ? `${quotePrefix(line.text).trimEnd()}\n`
    : ""
}

/** The blank line to put behind a block's last line. */
export function gapBelow({doc}: EditorState, block: SyntaxNode): string {
  const below = blockBelow(block)
  if (!below || isListItem(below) || (isList(below) && isListItem(below.parent))) return ""
  const line = doc.lineAt(below.from)
  if (line.number !== doc.lineAt(block.to).number + 1) return ""
  // A quote that begins there doesn't begin with the blank line.
  const depth = [...outward(block)].filter(({name}) => name === "Blockquote").length
  return `\n${quotePrefix(line.text, depth).trimEnd()}`
}
