import type {EditorState} from "@codemirror/state"
import {adjacentSibling} from "../../syntax"
import type {LineFacts} from "./line-facts"
import {classifyPreviousBlock} from "./previous-block"
import {listIndentOrNone, paragraphSpaceAfter, paragraphSpaceBefore, quoteBlock, spaceBefore} from "./spacing"

/** Padding above the first and below the last line of an alert. */
export const alertPadding = ".5em"

/** How the quotes around a line change its spacing. Outside quotes everything is as for plain text. */
export interface QuoteSpacing {
  depth: number
  /** Whether the outermost quote begins or ends on the line. */
  starts: boolean
  ends: boolean
  /** Whether a quote inside the outermost one begins on the line. */
  nestedStarts: boolean
  /** Room, in em, that a quote beginning on the line keeps to what stands above. */
  gapEm: number
  gap: string
  gapAfter: string
  /** Room above a quote that begins inside another. */
  nestedGap: string
  /** Indent of the lists around the outermost quote. */
  containerIndent: string
  listsOutside: number
  /** Padding above the line, `em` of it where no quote begins. */
  top(em?: number): string
  /** Padding below a paragraph that ends on the line. */
  paragraphBottom: string
}

export function quoteSpacing(state: EditorState, facts: LineFacts): QuoteSpacing {
  const {quotes, listDepth, line, topBlock, alert, inCode} = facts
  const outermost = quotes.at(-1)
  const starts = outermost?.starts ?? false
  const ends = outermost?.ends ?? false
  const gapEm = quotes.some(
    ({node, starts}) => starts && (node.parent?.name === "Document" || adjacentSibling(node, -1)),
  )
    ? 1
    : 0
  const isPlain = !alert && !inCode
  const gap =
    starts && isPlain
      ? spaceBefore("quoteGap", classifyPreviousBlock(state, topBlock, line.number).kind)
      : `${gapEm}em`
  const nestedStarts = !starts && quotes.some(quote => quote.starts)
  const listsOutside = outermost ? listDepth - outermost.listsBelow : 0
  return {
    depth: quotes.length,
    starts,
    ends,
    nestedStarts,
    nestedGap: nestedStarts ? paragraphSpaceBefore(undefined, 1) : "0px",
    gapEm,
    gap,
    gapAfter: ends && !alert ? paragraphSpaceAfter : "0px",
    containerIndent: listIndentOrNone(listsOutside),
    listsOutside,
    top(em = gapEm) {
      if (starts) return `calc(${gap} + ${quoteBlock})`
      return nestedStarts ? paragraphSpaceBefore(undefined, em) : `${em}em`
    },
    paragraphBottom: alert?.ends
      ? alertPadding
      : ends && !alert
        ? `calc(${paragraphSpaceAfter} + ${quoteBlock})`
        : paragraphSpaceAfter,
  }
}
