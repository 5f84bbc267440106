import {insertNewline} from "@codemirror/commands"
import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isHardBreakTailLine} from "../../markdown/syntax-tree"
import {splitPointAt} from "../inline-markup/split"
import {insertStructure} from "../insert"
import {isBlankQuoteLine, lastContentChild, quotePrefix} from "../shared"
import {type CommandTarget, isLocked} from "../target"
import {isList, isListItem, isRawBlock, nodeAt, outward} from "../tree"
import {exitListItem} from "./exit"
import {indentListItems} from "./indent"
import {
  bareQuotedContinuationLine,
  continuationLineItem,
  continuationPrefix,
  listContentEnd,
  listContinuationTarget,
  listItemAt,
  parentItem,
} from "./items"
import {type ItemLine, nextListMarker, readItemLine} from "./marker"
import {ListChanges} from "./numbering"

const isInCode = (state: EditorState, caret: number) => {
  for (const node of outward(nodeAt(state, caret, -1)))
    if (node.name === "InlineCode" ? caret < node.to : isRawBlock(node) && node.name !== "HTMLBlock")
      return true
  return false
}

const firstItemLine = (state: EditorState, item: SyntaxNode) => readItemLine(state.doc.lineAt(item.from).text)

/** End of the blank lines directly below a line, or of the line itself. */
function endOfBlankLines(state: EditorState, line: Line) {
  let last = line
  while (last.number < state.doc.lines) {
    const next = state.doc.line(last.number + 1)
    if (!isBlankQuoteLine(next.text)) break
    last = next
  }
  return last === line ? undefined : last.to
}

/** Enter on a blank line that continues an item: makes an item of it again, or leaves the item. */
function continueFromBlankLine(target: CommandTarget, line: Line): boolean {
  const {state} = target
  if (state.selection.ranges.length > 1) return false
  const continued = continuationLineItem(state, line.number)
  const isBreakTail = isBlankQuoteLine(line.text) && isHardBreakTailLine(state, line.number)
  const item =
    bareQuotedContinuationLine(state, line.number) ??
    (isBreakTail ? listItemAt(state, line.from - 1) : undefined)
  const itemLine = item && firstItemLine(state, item)
  if (itemLine)
    return insertStructure(target, {from: line.from, to: line.to, insert: nextListMarker(itemLine)})
  if (!continued) return false
  const prefix = quotePrefix(line.text)
  return insertStructure(target, {from: line.to, insert: `\n${prefix}\n${prefix}`})
}

/** The paragraph of an item around a caret on a line that doesn't begin the item. */
function continuedText(state: EditorState, caret: number): {item: SyntaxNode; isFirst: boolean} | undefined {
  for (const node of outward(nodeAt(state, caret, -1))) {
    if (node.name === "Blockquote" || isRawBlock(node)) return
    if (!isListItem(node.parent) || !/^(?:Paragraph|Task)$/.test(node.name)) continue
    return {item: node.parent, isFirst: node.from <= state.doc.lineAt(node.parent.from).to}
  }
}

/** Enter in a list: splits or adds an item, or leaves the list from an empty one. */
export function continueListOnEnter(target: CommandTarget, visual = true): boolean {
  const {state} = target
  const {main, ranges} = state.selection
  if (isLocked(target) || !main.empty || isInCode(state, main.head)) return false
  const caret = main.head
  const line = state.doc.lineAt(caret)
  const ownLine = readItemLine(line.text)
  if (visual && !ownLine && caret === line.to && continueFromBlankLine(target, line)) return true

  const isSingle = visual && !ownLine && ranges.length === 1
  const later = isSingle ? listContinuationTarget(state, caret) : undefined
  const continued = isSingle && !later ? continuedText(state, caret) : undefined
  if (continued && !continued.isFirst) {
    const prefix = continuationPrefix(state, caret)
    return insertStructure(target, {from: caret, insert: `\n${prefix.trimEnd()}\n${prefix}`})
  }
  const source = later?.reference ?? continued?.item
  const itemLine = source ? firstItemLine(state, source) : ownLine
  if (!itemLine || (!source && caret < line.from + itemLine.contentStart)) return insertNewline(target)

  const isEmpty = !source && !line.text.slice(itemLine.contentStart).trim()
  const marker = line.from + itemLine.lead.length
  const item = source ?? listItemAt(state, visual || isEmpty ? marker + itemLine.marker.length : caret)
  if (!item) return insertNewline(target)

  const content = visual && !later && caret === line.to ? lastContentChild(item) : null
  const hasMore = content !== null && (item.from === marker || source !== undefined) && content.from > line.to
  if (isEmpty && !hasMore)
    return parentItem(item) ? indentListItems(-1, visual)(target) : exitListItem(target, visual)
  return addItem(target, {
    visual,
    item,
    itemLine,
    line,
    nested: later?.beforeNestedList || (hasMore && isList(content)),
    afterAll: hasMore && !isList(content),
    afterBlank: later !== undefined && later.reference.from !== later.owner.from,
  })
}

interface NewItem {
  visual: boolean
  /** The item that the new one follows, and its first line. */
  item: SyntaxNode
  itemLine: ItemLine
  /** The caret's line. */
  line: Line
  /** A nested list follows the caret's line; it then belongs to the new item. */
  nested: boolean
  /** The new item goes after everything that belongs to the old one. */
  afterAll: boolean
  afterBlank: boolean
}

function addItem(
  target: CommandTarget,
  {visual, item, itemLine, line, nested, afterAll, afterBlank}: NewItem,
): true {
  const {state} = target
  const caret = state.selection.main.head
  const marker = nextListMarker(itemLine)
  const text = (afterBlank ? `\n${quotePrefix(line.text)}\n` : "\n") + marker
  let below: number | undefined
  if (nested) below = endOfBlankLines(state, line)
  else if (afterAll) below = state.doc.lineAt(listContentEnd(item)).to

  const quoteDepth = itemLine.lead.split(">").length - 1
  const changes = new ListChanges(state, visual, quoteDepth)
  if (nested) {
    const widened =
      marker.replace(/\[ \] $/, "").length -
      itemLine.lead.length -
      itemLine.marker.length -
      itemLine.blanks.length
    const last = state.doc.lineAt(listContentEnd(item)).number
    for (let number = line.number + 1; widened > 0 && number <= last; number++) {
      const {text} = state.doc.line(number)
      if (/^[ \t]+\S/.test(text.slice(quotePrefix(text, quoteDepth).length)))
        changes.shiftLine(number, widened)
    }
  }
  const number = Number.parseInt(itemLine.marker, 10)
  if (!Number.isNaN(number)) changes.renumberAfter(item, number, 1)

  const further = changes.changes
  if (below !== undefined) return insertStructure(target, {from: below, insert: text, further})
  const {from, to, close, open} = splitPointAt(state, caret)
  return insertStructure(target, {from, to, insert: close + text + open, further})
}
