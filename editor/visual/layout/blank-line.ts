/*
 * Sorts a blank line into one of four cases, the first that applies: left alone while revealed,
 * styled as the end of the paragraph above while the caret is on the typing tail, shown as an
 * empty paragraph, or collapsed. The outcome goes into the line's shared LineStyle after the quote
 * and alert steps, so padding declared here replaces theirs.
 */
import {Decoration} from "@codemirror/view"
import type {BlankRun} from "../../syntax"
import {paragraphSpaceAfter, paragraphSpaceBefore, quoteBlock, spaceEm} from "./spacing"
import type {LineContext} from "./types"

/**
 * Has no styling of its own; it is just the value for ranges in layout.atomic.
 */
const collapsed = Decoration.mark({})

/**
 * Whether a blank line shows as an empty paragraph. The caret's line always does; while the caret stands on
 * the separating line above a kept one, that line shows in its place.
 */
function isShown({state, facts: {line}, hasCaretIn}: LineContext, run: BlankRun) {
  if (hasCaretIn(line.from, line.to)) return true
  if (!run.keep) return false
  const above = line.number - 1
  if (above < run.first || run.keepAt(above)) return true
  const {from, to} = state.doc.line(above)
  return !hasCaretIn(from, to)
}

function layoutEmptyParagraph({facts, quote, style, roles}: LineContext, run: BlankRun) {
  const {alert, line} = facts
  const {before} = run
  const index = line.number - run.first
  const isFirst = index === (before ? 1 : 0)
  const em = isFirst ? spaceEm("emptyParagraph", before?.name) : 0.75
  const startsQuote = quote.starts || quote.nestedStarts || alert
  const previous = before && (isFirst || index === 0) ? before.name : undefined
  style.addClass("qz-empty-paragraph")
  style.declare({
    "padding-top": startsQuote ? quote.top(Math.max(quote.gapEm, em)) : paragraphSpaceBefore(previous, em),
    "padding-bottom": quote.paragraphBottom,
  })
  if (isFirst && before && before.from === roles.abstractHeading?.from) style.set("data-md-role", "abstract")
}

function collapseLine({state, facts: {line, alert}, quote, style, layout}: LineContext) {
  style.addClass("qz-block-separator")
  if (quote.depth && !alert)
    style.declare({"padding-top": 0, "padding-bottom": quote.ends ? quoteBlock : "0px"})
  // Takes in the line break, which the last line doesn't have. An empty last line gives an empty
  // range, and mark decorations can't be empty.
  const to = Math.min(line.to + 1, state.doc.length)
  if (line.from < to) layout.atomic.push(collapsed.range(line.from, to))
}

export function layoutBlankLine(context: LineContext, run: BlankRun) {
  const {facts, style, typingTail, hasCaretIn, isRevealed} = context
  const {line} = facts
  if (isRevealed(line.from, line.to)) return
  if (line.number === typingTail && hasCaretIn(line.from, line.to)) {
    style.addClass("qz-paragraph-line")
    style.declare({"padding-bottom": paragraphSpaceAfter})
    style.set("data-md-start", false)
    style.set("data-md-end", true)
  } else if (isShown(context, run)) layoutEmptyParagraph(context, run)
  else collapseLine(context)
}
