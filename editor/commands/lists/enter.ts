import {insertNewline} from "@codemirror/commands"
import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  enclosing,
  type ItemLine,
  isBlankQuoteLine,
  isHardBreakTailLine,
  isList,
  isListItem,
  isLocked,
  isRawBlock,
  isTextBlock,
  lastContentChild,
  markContentRange,
  nextListMarker,
  nodeAt,
  outward,
  quoteDepthOf,
  quotePrefix,
  readItemLine,
} from "../../syntax"
import {breakParagraph} from "../break-paragraph"
import {splitPointAt} from "../inline-markup/split"
import {insertStructure} from "../insert"
import type {CommandTarget} from "../target"
import {addItem} from "./add-item"
import {exitListItem} from "./exit"
import {indentListItems} from "./indent"
import {
  bareQuotedContinuationLine,
  type ContinuationTarget,
  continuationLineItem,
  continuationPrefix,
  listContinuationTarget,
  listItemAt,
  parentItem,
  textBehindBlanks,
} from "./items"
import {itemNumber, ListChanges} from "./numbering"

/** Whether a caret is in a block of code. */
const isInCode = (state: EditorState, caret: number) =>
  [...outward(nodeAt(state, caret, -1))].some(node => isRawBlock(node) && node.name !== "HTMLBlock")

/** Whether a caret parts the text of code within a line. */
const partsInlineCode = (state: EditorState, caret: number) => {
  const code = enclosing(state, caret, -1, "InlineCode")
  const text = code && markContentRange(code)
  return text !== undefined && caret > text.from && caret < text.to
}

/** Where a caret stands for what Enter does: behind the marks that end formatted text right there. */
function behindMarks(state: EditorState, caret: number) {
  const {to, close} = splitPointAt(state, caret)
  return close ? caret : Math.max(caret, to)
}

const firstItemLine = (state: EditorState, item: SyntaxNode) => readItemLine(state.doc.lineAt(item.from).text)

/** The text of an item around a caret on a line that doesn't begin the item. */
function continuedText(state: EditorState, caret: number) {
  const line = state.doc.lineAt(caret)
  const isAtStart = isBlankQuoteLine(line.text.slice(0, caret - line.from))
  const start = isAtStart ? line.to - line.text.slice(caret - line.from).trimStart().length : caret
  for (const node of outward(nodeAt(state, start, isAtStart ? 1 : -1))) {
    if (node.name === "Blockquote" || isRawBlock(node)) return
    if (!isListItem(node.parent) || !isTextBlock(node)) continue
    const isFirst = node.from <= state.doc.lineAt(node.parent.from).to
    return {item: node.parent, isFirst, isStart: node.from === start}
  }
}

/** Enter on a blank line that continues an item: makes an item of it again, or leaves the item. */
function continueFromBlankLine(target: CommandTarget, line: Line): boolean {
  const {state} = target
  const continued = continuationLineItem(state, line.number)
  const isBreakTail = isBlankQuoteLine(line.text) && isHardBreakTailLine(state, line.number)
  const item =
    bareQuotedContinuationLine(state, line.number) ??
    (isBreakTail ? listItemAt(state, line.from - 1) : undefined)
  const itemLine = item && firstItemLine(state, item)
  if (itemLine) {
    const later = new ListChanges(state, true, quoteDepthOf(itemLine.lead))
    const number = itemNumber(state, item)
    if (number) later.renumberAfter(item, number.value, 1)
    const insert = nextListMarker(itemLine)
    return insertStructure(target, {from: line.from, to: line.to, insert, further: later.changes})
  }
  if (!continued) return false
  const prefix = quotePrefix(line.text)
  return insertStructure(target, {from: line.to, insert: `\n${prefix}\n${prefix}`})
}

/** Enter on a line that an item goes on with, where it doesn't add an item after this one. */
function continueFromFurtherLine(target: CommandTarget, line: Line): boolean {
  const {state} = target
  const {main, ranges} = state.selection
  if (ranges.length > 1) return false
  if (main.head === line.to && continueFromBlankLine(target, line)) return true
  const text = continuedText(state, main.head)
  if (!text || text.isFirst || text.isStart) return false
  if (listContinuationTarget(state, behindMarks(state, main.head))) return false
  // In the middle of an item's later paragraphs there is just another one.
  const prefix = continuationPrefix(state, main.head)
  return breakParagraph(target, prefix, prefix.trimEnd())
}

/** The item after which Enter adds one, and what the caret's line is of it. */
interface Origin {
  item: SyntaxNode
  itemLine: ItemLine
  /** The caret is at the end of a later paragraph of an item. */
  later?: ContinuationTarget
  /** The caret's line begins the item. */
  isOwnLine: boolean
}

function originOf(state: EditorState, line: Line, visual: boolean): Origin | undefined {
  const {main, ranges} = state.selection
  const ownLine = readItemLine(line.text)
  if (ownLine) {
    const surplus = (textBehindBlanks(state, main.head) ?? main.head) - main.head
    if (main.head + surplus < line.from + ownLine.contentStart) return
    if (surplus) ownLine.blanks = ownLine.blanks.slice(0, -surplus) || " "
    const markerEnd = line.from + ownLine.lead.length + ownLine.marker.length
    const isEmpty = !line.text.slice(ownLine.contentStart).trim()
    const item = listItemAt(state, visual || isEmpty ? markerEnd : main.head)
    return item && {item, itemLine: ownLine, isOwnLine: true}
  }
  if (!visual || ranges.length > 1) return
  const later = listContinuationTarget(state, behindMarks(state, main.head))
  const item = later?.reference ?? continuedText(state, main.head)?.item
  const itemLine = item && firstItemLine(state, item)
  return itemLine && {item, itemLine, later, isOwnLine: false}
}

/** Enter in a list: splits or adds an item, or leaves the list from an empty one. */
export function continueListOnEnter(target: CommandTarget, visual = true): boolean {
  const {state} = target
  const {main} = state.selection
  if (isLocked(target.state) || !main.empty || isInCode(state, main.head)) return false
  if (!visual && partsInlineCode(state, main.head)) return false
  const line = state.doc.lineAt(main.head)
  if (visual && !readItemLine(line.text) && continueFromFurtherLine(target, line)) return true
  const origin = originOf(state, line, visual)
  if (!origin) return insertNewline(target)

  const {item, itemLine, later, isOwnLine} = origin
  const isAtEnd = behindMarks(state, main.head) === line.to
  const content = visual && !later && isAtEnd ? lastContentChild(item) : null
  const beginsItem = !isOwnLine || item.from === line.from + itemLine.lead.length
  const hasMore = content !== null && beginsItem && content.from > line.to
  if (isOwnLine && !hasMore && !line.text.slice(itemLine.contentStart).trim())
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
