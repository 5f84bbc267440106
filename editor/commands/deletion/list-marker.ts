/*
 * Handles Backspace where a list marker, or the indent of a continued line, stands in front of the
 * caret. deleteListMarkerBackward goes from small to large: a surplus blank, then a hard break,
 * and only then does joinItemAbove try to merge the item with what is above. Each command returns
 * false when its case doesn't apply. outdentItemBackward checks little more than the caret's
 * position, so it has to run after the other, or items that could be joined would move out
 * instead.
 */
import type {Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  enclosing,
  type ItemLine,
  isBlankQuoteLine,
  isList,
  isListItem,
  lastContentChild,
  listContinuationIndent,
  nodeAt,
  outward,
  quotePrefix,
  readItemLine,
  sameQuotePrefix,
} from "../../syntax"
import {indentListItems} from "../lists/indent"
import {adjacentListItem, bareQuotedContinuationLine, listContentEnd, parentItem} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"
import {deleteText} from "./delete"
import {shrinkListGapAtCaret} from "./list-gap"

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
  // Starting two lines up takes the line in between as well, so the helper may hold only from the
  // third line on.
  if (caret === line.to && bareQuotedContinuationLine(target.state, line.number))
    return deleteText(target, -1, {from: doc.line(line.number - 2).to, to: caret, alone: true})

  const itemLine = readItemLine(line.text)
  const above = line.number > 1 ? doc.line(line.number - 1) : undefined
  const lineBreak = above && hardBreak.exec(above.text)
  let item = itemLine
    ? itemOutsideCode(target, line.from + itemLine.lead.length, 1)
    : itemOutsideCode(target, caret, -1)
  // A blank line after a hard break may lie outside the item's node, so the item is looked up from
  // the line above; with two blanks as the mark, that position is right behind the text.
  if (!item && lineBreak && isBlankQuoteLine(line.text)) item = itemOutsideCode(target, above.to - 2, -1)
  const contentStart = itemLine?.contentStart ?? /^[\s>]*/.exec(line.text)![0].length
  if (!item || caret !== line.from + contentStart) return false

  // Surplus blanks go one per key press, and the marker stays until a single one is left.
  if (itemLine && /[ \t]{2}$/.test(line.text.slice(0, contentStart)))
    return deleteText(target, -1, {from: caret - 1, to: caret})
  if (lineBreak) {
    const paragraph = enclosing(target.state, caret, -1, "Paragraph", "Task")
    const continues = paragraph && paragraph.from <= above.to && paragraph.to >= caret
    // The mark goes along with the break: for "- ab  " above "  cd", 4 to 9 is deleted, which
    // leaves "- abcd".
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
  // An empty first item has no sibling above, so its line can continue the parent, provided the
  // item holds nothing further down.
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
  // Text moves up only into an empty item without a nested list: "- " above "- b" loses 2 to 5 and
  // becomes "- b".
  if (!isEmptyItem || isList(lastContentChild(above))) return false
  return deleteText(target, -1, {from: last.to, to: caret})
}

/** Backspace before the text of an item that nothing above can take: the item moves out, or becomes a paragraph. */
export function outdentItemBackward(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const line = target.state.doc.lineAt(caret)
  const itemLine = readItemLine(line.text)
  return itemLine !== undefined && caret === line.from + itemLine.contentStart && indentListItems(-1)(target)
}
