/*
 * Sets the space above the line where a paragraph, heading or one-line fence begins, reckoned from
 * the block that classifyPreviousBlock finds above it. Headings branch off to their own formula,
 * and within quotes they also get their bottom padding here. The quote and alert steps have
 * already declared padding, which stays where nothing is declared here.
 */
import type {SyntaxNode} from "@lezer/common"
import {headingLevel, isHeading, isHeadingName, lineNumberAt} from "../../syntax"
import {classifyPreviousBlock, type PreviousBlock} from "./previous-block"
import {css, headingSpaceScale, paragraphSpaceBefore, quoteBlock, spaceBefore, spaceEm} from "./spacing"
import type {LineContext} from "./types"

const decimal = (value: number) => String(Number(value.toFixed(4)))

/** Space above a heading, in the heading's own em: what stands below a heading above counts towards it. */
function headingSpace({quote}: LineContext, level: number, {previous, kind, extraParagraphs}: PreviousBlock) {
  const scale = headingSpaceScale[level]!
  if (!kind && quote.depth) return quote.gapEm / scale
  const levelAbove = previous && !extraParagraphs ? headingLevel(previous) : 0
  // The total is divided by the scale because the padding is in the heading's em. If the scales
  // were 1.5 here and 2 above, with no quote gap, the room would be 2.4 - 1.2 = 1.2 and the result
  // 0.8em.
  const room = Math.max(0, 1.6 * scale - 0.6 * headingSpaceScale[levelAbove]!)
  return (quote.gapEm + room) / scale
}

function layoutHeading(context: LineContext, heading: SyntaxNode, previous: PreviousBlock) {
  const {quote, style} = context
  const em = decimal(headingSpace(context, headingLevel(heading), previous))
  const above = css("--qz-current-heading-space-before", css("--qz-heading-space-before", `${em}em`))
  style.addClass("qz-heading-spacing")
  style.declare({"padding-top": quote.starts || quote.nestedStarts ? quote.top() : above})
  if (!quote.depth) return
  const after = css("--qz-current-heading-space-after", css("--qz-heading-space-after", ".6em"))
  const atEnd = quote.ends ? `calc(${quote.gapAfter} + ${quoteBlock})` : "0px"
  style.declare({"padding-bottom": `calc(${after} + ${atEnd})`})
}

/** Space above the first line of a paragraph, heading or the like outside lists. */
export function layoutBlockStart(context: LineContext) {
  const {state, facts, quote, style} = context
  const {textBlock, topBlock, hasTopBlock, line, alert} = facts
  if (!textBlock || !hasTopBlock || lineNumberAt(state, textBlock.from) !== line.number) return
  // Within a quote the text's own neighbour counts; elsewhere it is the neighbour of the whole
  // top-level block.
  const previous = classifyPreviousBlock(state, quote.depth ? textBlock : topBlock, line.number)
  if (isHeading(textBlock)) return layoutHeading(context, textBlock, previous)

  const {kind} = previous
  if (!quote.starts && !quote.nestedStarts && !alert) {
    style.addClass("qz-block-start")
    style.declare({"padding-top": spaceBefore("blockStart", kind)})
  } else if (kind && !isHeadingName(kind) && kind !== "HTMLBlock") {
    // Reached where a quote starts or an alert holds the line: the quote's gap is added to the
    // space that the block above asks for.
    style.addClass("qz-block-start")
    style.declare({"padding-top": paragraphSpaceBefore(undefined, quote.gapEm + spaceEm("quoteGap", kind))})
  }
}
