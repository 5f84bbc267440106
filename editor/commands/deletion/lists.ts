import type {Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  codeContextAt,
  enclosing,
  type ItemLine,
  isBlankQuoteLine,
  isList,
  isListItem,
  lastContentChild,
  listContinuationIndent,
  listGapBetween,
  nodeAt,
  outward,
  quotePrefix,
  readItemLine,
  sameQuotePrefix,
} from "../../syntax"
import {indentListItems} from "../lists/indent"
import {
  adjacentListItem,
  bareQuotedContinuationLine,
  listContentEnd,
  parentItem,
  textBehindBlanks,
} from "../lists/items"
import {markersEnd} from "../lists/markers-end"
import {type CommandTarget, editableCaret, moveCaret} from "../target"
import {type Direction, deleteText} from "./delete"
import {isAfterQuoteMarker} from "./quotes"

/** Takes one empty line out of the gap that makes two items look like two lists. */
function joinListsAcrossGap(
  target: CommandTarget,
  above: SyntaxNode,
  below: SyntaxNode,
  direction: Direction,
): boolean {
  const {state} = target
  const gap = listGapBetween(state, above, below)
  const caret = state.selection.main.head
  if (!gap) return false
  const {doc} = state
  const first = doc.line(direction < 0 ? gap.last - 1 : gap.first)
  const second = doc.line(first.number + 1)
  if ([first, second].every(({text}) => quotePrefix(text) === text)) {
    // Both lines go with one line break each: the break that leads to the caret's side of the gap stays.
    const from = doc.line(first.number - 1).to
    const to = second.to
    return deleteText(target, direction, {
      from,
      to,
      caret: caret > from ? caret - (to - from) : caret,
      alone: true,
    })
  }
  // The lines hold stray blanks: nothing is deleted unseen, the caret goes to the empty line that shows.
  const lastKept = gap.first + 1 + 2 * Math.floor((gap.last - gap.first - 2) / 2)
  const line = doc.line(direction < 0 ? lastKept : gap.first + 1)
  const anchor = direction < 0 ? line.to : line.from + quotePrefix(line.text).length
  return moveCaret(target, anchor)
}

/** Shrinks the gap between the item at the caret and the one that the key would join it with. */
export function shrinkListGapAtCaret(target: CommandTarget, item: SyntaxNode, direction: Direction): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  if (direction < 0) {
    const above = adjacentListItem(item, -1, true)
    return above !== undefined && joinListsAcrossGap(target, above, item, -1)
  }
  let last: SyntaxNode | undefined = item
  for (; last && listContentEnd(last) === caret; last = parentItem(last)) {
    const below = adjacentListItem(last, 1, true)
    if (below) return joinListsAcrossGap(target, last, below, 1)
  }
  return false
}

const hardBreak = /(?: {2,}|\\)$/

/** The innermost item around a position; nothing inside a block of code. */
function itemOutsideCode(target: CommandTarget, position: number, side: -1 | 1): SyntaxNode | undefined {
  for (const node of outward(nodeAt(target.state, position, side))) {
    if (node.name === "FencedCode" || node.name === "CodeBlock") return
    if (isListItem(node)) return node
  }
}

/** Backspace right before the text of an item, or of a line that continues one. */
export function deleteListMarkerBackward(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {doc} = target.state
  const line = doc.lineAt(caret)
  if (caret === line.to && bareQuotedContinuationLine(target.state, line.number))
    return deleteText(target, -1, {from: doc.line(line.number - 2).to, to: caret, alone: true})

  const itemLine = readItemLine(line.text)
  const above = line.number > 1 ? doc.line(line.number - 1) : undefined
  const lineBreak = above && hardBreak.exec(above.text)
  let item = itemLine
    ? itemOutsideCode(target, line.from + itemLine.lead.length, 1)
    : itemOutsideCode(target, caret, -1)
  if (!item && lineBreak && isBlankQuoteLine(line.text)) item = itemOutsideCode(target, above.to - 2, -1)
  const contentStart = itemLine?.contentStart ?? /^[\s>]*/.exec(line.text)![0].length
  const textStart = textBehindBlanks(target.state, caret) ?? caret
  if (!item || textStart !== line.from + contentStart) return false

  if (caret === textStart && itemLine && /[ \t]{2}$/.test(line.text.slice(0, contentStart)))
    return deleteText(target, -1, {from: caret - 1, to: caret})
  if (lineBreak) {
    const paragraph = enclosing(target.state, caret, -1, "Paragraph", "Task")
    const continues = paragraph && paragraph.from <= above.to && paragraph.to >= caret
    if (continues || (!itemLine && isBlankQuoteLine(line.text)))
      return deleteText(target, -1, {from: above.from + lineBreak.index, to: caret})
  }
  return itemLine !== undefined && joinItemAbove(target, item, line, itemLine)
}

function joinItemAbove(target: CommandTarget, item: SyntaxNode, line: Line, itemLine: ItemLine): boolean {
  const {state} = target
  // An item that begins on the line of the one around it has nothing above.
  if (!line.text.startsWith(itemLine.lead)) return false
  const caret = line.from + itemLine.contentStart
  const isEmpty = !line.text.slice(itemLine.contentStart).trim()
  if (shrinkListGapAtCaret(target, item, -1)) return true
  let above = adjacentListItem(item, -1, isEmpty)
  if (!above && isEmpty && listContentEnd(item) <= line.to) above = parentItem(item)
  if (!above) return false

  if (isEmpty) {
    const indent = listContinuationIndent(state, above)
    if (indent === undefined) return false
    const prefix = quotePrefix(line.text)
    const hasEmptyLine = sameQuotePrefix(state.doc.line(line.number - 1).text, prefix)
    const insert = hasEmptyLine ? indent : `${prefix}\n${indent}`
    return deleteText(target, -1, {from: line.from, to: caret, insert, alone: true})
  }
  const last = state.doc.lineAt(listContentEnd(above))
  const lastItem = readItemLine(last.text)
  const isEmptyItem = lastItem && !last.text.slice(lastItem.contentStart).trim()
  if (!isEmptyItem || isList(lastContentChild(above))) return false
  return deleteText(target, -1, {from: last.to, to: caret})
}

/** Backspace before the text of an item that nothing above can take: the item moves out, or becomes a paragraph. */
export function outdentItemBackward(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const line = target.state.doc.lineAt(caret)
  const itemLine = readItemLine(line.text)
  const textStart = textBehindBlanks(target.state, caret) ?? caret
  return (
    itemLine !== undefined && textStart === line.from + itemLine.contentStart && indentListItems(-1)(target)
  )
}

/** Backspace after a blank deletes that one blank; the framework would take a whole unit of indentation. */
export function deleteListIndentSpace(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const before = line.text.charAt(caret - line.from - 1)
  if (!/[\s\u200b]/.test(before) || codeContextAt(state, caret)) return false
  if (isAfterQuoteMarker(target) || bareQuotedContinuationLine(state, line.number)) return false
  if (caret - line.from <= markersEnd(state, line)) return false
  return deleteText(target, -1, {from: caret - 1, to: caret})
}
