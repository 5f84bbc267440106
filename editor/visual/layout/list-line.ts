import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  adjacentSibling,
  isList,
  leadingIndentWidth,
  lineNumberAt,
  listContinuationLine,
  quotePrefix,
} from "../../syntax"
import {classifyPreviousBlock} from "./previous-block"
import {alertPadding} from "./quote-spacing"
import {css, listIndentValue, paragraphSpaceAfter, quoteBlock, quoteIndent, spaceBefore} from "./spacing"
import type {LineContext} from "./types"

const itemSpaceBefore = css("--qz-paragraph-space-before", "0.75em")

/** An item that has siblings above or a list around it keeps to them; others keep to the block above. */
const followsItem = ({facts: {listDepth}}: LineContext, item: SyntaxNode) =>
  listDepth > 1 || adjacentSibling(item, -1) !== null

/** Space above a list's first line: within a quote the list's own neighbour counts, not the quote's. */
function listSpaceBefore(
  {state, facts, quote}: LineContext,
  item: SyntaxNode,
  place: "firstItem" | "quoteGap",
) {
  if (quote.starts) return quote.top()
  const block = quote.depth ? item.parent! : facts.topBlock
  return spaceBefore(place, classifyPreviousBlock(state, block, facts.line.number).kind)
}

/** The blanks between the quote prefix and the item's marker. */
function hideIndent({facts: {line, prefixLength}, hide}: LineContext, marker: SyntaxNode) {
  const from = line.from + prefixLength
  if (!line.text.slice(prefixLength, marker.from - line.from).trim()) hide(from, marker.from)
}

/** A marker with nothing behind it is still being typed and shows as text. */
function layoutBareMarker(context: LineContext, item: SyntaxNode, marker: SyntaxNode) {
  const {facts, quote, style} = context
  const {listDepth} = facts
  const isNested = listDepth > 1
  style.addClass("qz-paragraph-line", "qz-block-start")
  style.set("data-md-start", true)
  style.set("data-md-end", true)
  if (isNested) {
    style.declare({"padding-left": listIndentValue(listDepth - 1, quote.depth), "text-indent": 0})
    hideIndent(context, marker)
  } else if (quote.depth)
    style.declare({"padding-left": `calc(${quoteIndent(quote.depth)})`, "text-indent": 0})
  style.declare({
    "padding-top":
      followsItem(context, item) && !quote.starts
        ? itemSpaceBefore
        : listSpaceBefore(context, item, "quoteGap"),
    "padding-bottom": quote.ends ? `calc(${paragraphSpaceAfter} + ${quoteBlock})` : paragraphSpaceAfter,
  })
}

function endsItem({state, facts}: LineContext, item: SyntaxNode) {
  const {line, lastLine, textBlock, continuesQuotedItem} = facts
  const isContinuedOn = (number: number) =>
    number <= state.doc.lines && listContinuationLine(state, number)?.from === item.from
  if (isContinuedOn(line.number + 1)) return false
  if (continuesQuotedItem || isContinuedOn(line.number)) return true
  if (lineNumberAt(state, item.to) === lastLine) return true
  const isText = textBlock?.name === "Paragraph" || textBlock?.name === "Task"
  return isText && lineNumberAt(state, textBlock.to) === line.number
}

/** On later lines of an item, the indentation that makes them part of it. */
function hideContinuationIndent(context: LineContext, item: SyntaxNode, marker: SyntaxNode) {
  const {state, facts, hide} = context
  const {line, prefixLength} = facts
  const first = state.doc.lineAt(item.from)
  const column = marker.to - first.from + 1 - quotePrefix(first.text).length
  const from = line.from + prefixLength
  const blanks = /^[ \t]*/.exec(line.text.slice(prefixLength))![0].length
  hide(from, from + Math.min(blanks, column))
}

const isBlankAfter = (state: EditorState, position: number) =>
  /[ \t]/.test(state.sliceDoc(position, position + 1))

/**
 * The blanks behind a marker don't show. Where the caret stands among them, what follows it is text: that is so after
 * an edit that left a blank at the text's start.
 */
function hideGap({state, facts: {line}, hide}: LineContext, from: number) {
  const to = from + leadingIndentWidth(line.text.slice(from - line.from))
  const {head} = state.selection.main
  hide(from, head > from && head < to ? head : to)
}

/** On an item's first line: which sign stands for the marker, and what is hidden around it. */
function layoutMarker(context: LineContext, item: SyntaxNode, marker: SyntaxNode) {
  const {facts, style, layout, tasksEnabled, isRevealed} = context
  const {listDepth} = facts
  const taskMarker = tasksEnabled ? item.getChild("Task")?.getChild("TaskMarker") : null
  layout.markers.set(marker.from, {depth: listDepth, task: Boolean(taskMarker)})
  if (isRevealed(marker.from, marker.to)) style.addClass("qz-list-source")
  else {
    hideIndent(context, marker)
    hideGap(context, marker.to)
  }
  if (!taskMarker) return
  style.addClass("qz-list-task")
  hideGap(context, taskMarker.to)
}

/** Space above the line: more where the item or another of its paragraphs begins. */
function itemSpaceAbove(context: LineContext, item: SyntaxNode, isFirst: boolean) {
  const {state, facts} = context
  const {textBlock, line, continuesQuotedItem} = facts
  const startsText = textBlock !== undefined && lineNumberAt(state, textBlock.from) === line.number
  if (!isFirst && !continuesQuotedItem && !startsText) return "0em"
  const startsList = isFirst && !followsItem(context, item)
  const above = startsList ? listSpaceBefore(context, item, "firstItem") : itemSpaceBefore
  const space = css("--qz-list-item-space-before", above)
  // Two lists must not look like one.
  const previous = startsList ? adjacentSibling(item.parent!, -1) : null
  return previous && isList(previous) ? `calc(${space} + ${itemSpaceBefore})` : space
}

/** Space below an item; a quote that ends there keeps its own padding above it. */
const itemSpaceAfter = css("--qz-list-item-space-after", paragraphSpaceAfter)

function itemSpaceBelow(context: LineContext, item: SyntaxNode) {
  const {facts, quote} = context
  if (!endsItem(context, item)) return "0px"
  if (facts.alert?.ends) return `calc(${itemSpaceAfter} + ${alertPadding})`
  return quote.ends ? `calc(${itemSpaceAfter} + ${quoteBlock})` : itemSpaceAfter
}

/** The marker of an item that begins with a quote stands in front of that. */
export function layoutMarkerBeforeQuote(context: LineContext) {
  const {facts, quote, style, layout, hide} = context
  const {markedItem, listDepth, item} = facts
  const marker = markedItem?.node.getChild("ListMark")
  if (!marker) return
  hideIndent(context, marker)
  hideGap(context, marker.to)
  // There is room for one: that of the list in the quote.
  if (item) return hide(marker.from, marker.to)
  const depth = listDepth - markedItem!.listsBelow
  layout.markers.set(marker.from, {depth, task: false})
  style.addClass("qz-list-line")
  style.set("data-list-depth", depth)
  style.declare({"--qz-list-indent": listIndentValue(depth, quote.depth - markedItem!.quotesBelow)})
}

export function layoutListLine(context: LineContext, item: SyntaxNode) {
  const {state, facts, quote, style} = context
  const {line, listDepth} = facts
  const marker = item.getChild("ListMark")
  if (!marker) return
  const isFirst = marker.from >= line.from && marker.from <= line.to
  if (isFirst && !isBlankAfter(state, marker.to)) return layoutBareMarker(context, item, marker)

  style.addClass("qz-list-line")
  style.set("data-list-depth", listDepth)
  if (isFirst) layoutMarker(context, item, marker)
  else hideContinuationIndent(context, item, marker)
  const above = itemSpaceAbove(context, item, isFirst)
  const below = itemSpaceBelow(context, item)
  if (quote.starts) style.declare({"--qz-quote-gap": above})
  if (quote.ends && !facts.alert) style.declare({"--qz-quote-gap-after": itemSpaceAfter})
  style.declare({
    "--qz-list-indent": listIndentValue(listDepth, quote.depth),
    "padding-left": "var(--qz-list-indent)",
    "padding-top": above,
    "padding-bottom": below,
  })
}
