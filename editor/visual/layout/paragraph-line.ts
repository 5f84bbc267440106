/*
 * Marks the lines of paragraphs and one-line fences outside list items with where the block starts
 * and ends, and gives title and abstract their roles. An empty line that still belongs to a
 * paragraph takes over its end, so continuesBelow has to agree with layoutHardBreakTail and the
 * typing tail in layoutBlankLine.
 */
import {isBlankQuoteLine, isHardBreakTailLine, isOneLineFence, lineNumberAt} from "../../syntax"
import type {LineContext} from "./types"

/** Whether the paragraph goes on below the line, on an empty line that the user sees as part of it. */
function continuesBelow({state, typingTail, facts: {line}}: LineContext) {
  const next = line.number + 1
  // Asking the document for a line past its last one throws.
  if (next > state.doc.lines) return false
  return (
    next === typingTail || (isBlankQuoteLine(state.doc.line(next).text) && isHardBreakTailLine(state, next))
  )
}

export function layoutParagraphLine(context: LineContext) {
  const {state, facts, style, quote, roles} = context
  const {textBlock, line} = facts
  if (facts.item || !textBlock) return
  if (textBlock.name !== "Paragraph" && !isOneLineFence(state, textBlock)) return
  const ends = lineNumberAt(state, textBlock.to) === line.number && !continuesBelow(context)
  style.addClass("qz-paragraph-line")
  style.set("data-md-start", lineNumberAt(state, textBlock.from) === line.number)
  style.set("data-md-end", ends)
  if (ends) style.declare({"padding-bottom": quote.paragraphBottom})
  if (roles.abstract?.from === textBlock.from) style.set("data-md-role", "abstract")
}

export function layoutHardBreakTail({facts, style, quote}: LineContext) {
  if (facts.item || !facts.isHardBreakTail) return
  style.addClass("qz-paragraph-line")
  style.set("data-md-start", false)
  style.set("data-md-end", true)
  style.declare({"padding-top": 0, "padding-bottom": quote.paragraphBottom})
}

export function layoutHeadingRole({state, facts: {textBlock, line, item}, quote, roles, style}: LineContext) {
  if (!textBlock || item || quote.depth || lineNumberAt(state, textBlock.from) !== line.number) return
  // The title wins if both roles name the same heading.
  if (textBlock.from === roles.title?.from) style.set("data-md-role", "title")
  else if (textBlock.from === roles.abstractHeading?.from) style.set("data-md-role", "abstract-heading")
}
