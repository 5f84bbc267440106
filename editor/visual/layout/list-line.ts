import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, leadingIndentWidth, quotePrefix} from "../../commands/shared"
import {listContinuationLine} from "../../markdown/syntax-tree"
import {lineNumberAt} from "../structure/nodes"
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

function endsItem({state, facts}: LineContext, item: SyntaxNode, continuesItem: boolean) {
  const {line, textBlock} = facts
  const next = line.number < state.doc.lines ? listContinuationLine(state, line.number + 1) : undefined
  if (next?.from === item.from) return false
  if (continuesItem || lineNumberAt(state, item.to) === line.number) return true
  const isText = textBlock?.name === "Paragraph" || textBlock?.name === "Task"
  return isText && lineNumberAt(state, textBlock.to) === line.number
}

/** The blanks after a task box, which stand between it and the text. */
function hideTaskBlanks({facts: {line}, hide}: LineContext, taskMarker: SyntaxNode) {
  const blanks = leadingIndentWidth(line.text.slice(taskMarker.to - line.from))
  hide(taskMarker.to, taskMarker.to + blanks)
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

export const taskMarkerOf = (item: SyntaxNode) => item.getChild("Task")?.getChild("TaskMarker") ?? null

const isBlankAfter = (state: EditorState, position: number) =>
  /[ \t]/.test(state.sliceDoc(position, position + 1))

export function layoutListLine(context: LineContext, item: SyntaxNode) {
  const {state, facts, quote, style, layout, tasksEnabled, isRevealed, hide} = context
  const {line, listDepth, textBlock} = facts
  const marker = item.getChild("ListMark")
  if (!marker) return
  const isFirst = marker.from >= line.from && marker.from <= line.to
  if (isFirst && !isBlankAfter(state, marker.to)) return layoutBareMarker(context, item, marker)

  const taskMarker = tasksEnabled ? taskMarkerOf(item) : null
  style.addClass("qz-list-line")
  style.set("data-list-depth", listDepth)
  if (isFirst) {
    const revealed = isRevealed(marker.from, marker.to)
    if (revealed) style.addClass("qz-list-source")
    if (taskMarker) style.addClass("qz-list-task")
    layout.markers.set(marker.from, {depth: listDepth, task: taskMarker !== null})
    if (!revealed) {
      hideIndent(context, marker)
      hide(marker.to, marker.to + leadingIndentWidth(line.text.slice(marker.to - line.from)))
    }
    if (taskMarker) hideTaskBlanks(context, taskMarker)
  } else hideContinuationIndent(context, item, marker)

  const continuesItem =
    facts.continuesQuotedItem || listContinuationLine(state, line.number)?.from === item.from
  const startsText =
    isFirst ||
    facts.continuesQuotedItem ||
    (textBlock !== undefined && lineNumberAt(state, textBlock.from) === line.number)
  let above = "0em"
  if (isFirst && !followsItem(context, item)) above = listSpaceBefore(context, item, "firstItem")
  else if (startsText) above = itemSpaceBefore
  const top = startsText ? css("--qz-list-item-space-before", above) : above
  const ends = endsItem(context, item, continuesItem)
  const below = ends
    ? css(
        "--qz-list-item-space-after",
        quote.ends ? `calc(${paragraphSpaceAfter} + ${quoteBlock})` : paragraphSpaceAfter,
      )
    : "0px"

  if (quote.depth) {
    if (quote.starts) style.declare({"--qz-quote-gap": top})
    if (quote.ends) style.declare({"--qz-quote-gap-after": below})
  }
  style.declare({
    "--qz-list-indent": listIndentValue(listDepth, quote.depth),
    "padding-left": "var(--qz-list-indent)",
    "padding-top": top,
  })
  if (ends) style.declare({"padding-bottom": facts.alert?.ends ? `calc(${below} + ${alertPadding})` : below})
}
