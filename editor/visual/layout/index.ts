// In the visual mode every source line stays a line of the editor. This decides how each one is set: which
// blank lines show, what space stands above and below, how far lists and quotes stand in.
import type {EditorState} from "@codemirror/state"
import {Decoration} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {blankRunAt, deletionGapOf} from "../../syntax"
import {layoutBlankLine} from "./blank-line"
import {layoutBlockStart} from "./block-start"
import {type LineFacts, readLine} from "./line-facts"
import {LineStyle} from "./line-style"
import {layoutListLine, layoutMarkerBeforeQuote} from "./list-line"
import {layoutHardBreakTail, layoutHeadingRole, layoutParagraphLine} from "./paragraph-line"
import {layoutAlertLine, layoutCodeContainer, layoutQuoteLine} from "./quote-line"
import {quoteSpacing} from "./quote-spacing"
import {documentRoles} from "./roles"
import {layoutRuleLine} from "./rule-line"
import type {LayoutQueries, LineContext, LineLayout} from "./types"

export {headingSpaceScale, listIndentValue, paragraphSpaceBefore} from "./spacing"
export type {LineLayout} from "./types"

const hidden = Decoration.replace({})

/** The last line of a paragraph that has just lost its text: what is typed there still belongs to the paragraph. */
function typingTailLine(state: EditorState, top: SyntaxNode, {isCovered}: LayoutQueries): number {
  const {doc, selection} = state
  const last = doc.lines
  if (!deletionGapOf(state)) return 0
  if (doc.line(last).length || !selection.ranges.some(range => range.empty && range.head === doc.length))
    return 0
  const run = blankRunAt(state, last, top)
  const before = run?.first === run?.last ? run?.before : undefined
  const continues = before?.name === "Paragraph" && before.parent?.name === "Document"
  return continues && !isCovered(before.from, before.to) ? last : 0
}

function layoutLine(context: LineContext) {
  const {facts} = context
  layoutQuoteLine(context)
  layoutAlertLine(context)
  layoutMarkerBeforeQuote(context)
  if (facts.inCode) return layoutCodeContainer(context)
  layoutParagraphLine(context)
  layoutHardBreakTail(context)
  layoutHeadingRole(context)
  if (facts.run) return layoutBlankLine(context, facts.run)
  if (facts.item) return layoutListLine(context, facts.item)
  layoutBlockStart(context)
  layoutRuleLine(context)
}

/** Lays out the lines with the given numbers; `top` is the syntax tree's top node. */
export function layoutLineDecorations(
  state: EditorState,
  top: SyntaxNode,
  lines: Iterable<number>,
  queries: LayoutQueries,
): LineLayout {
  const layout: LineLayout = {ranges: [], markers: new Map(), atomic: [], alerts: new Map()}
  const roles = documentRoles(state, top)
  const typingTail = typingTailLine(state, top, queries)
  const hide = (from: number, to: number) => {
    if (from < to && !queries.isRevealed(from, to)) layout.ranges.push(hidden.range(from, to))
  }
  for (const number of lines) {
    const {from, to} = state.doc.line(number)
    if (queries.isCovered(from, to)) continue
    const facts: LineFacts = readLine(state, top, number, queries.drawnEnd(from, to))
    const style = new LineStyle()
    const quote = quoteSpacing(state, facts)
    layoutLine({...queries, state, roles, typingTail, facts, quote, style, layout, hide})
    const decoration = style.toDecoration()
    if (decoration) layout.ranges.push(decoration.range(from))
  }
  return layout
}
