import {insertNewline} from "@codemirror/commands"
import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {insertStructure} from "../insert"
import {isBlankQuoteLine, lastContentChild, quotePrefix} from "../shared"
import {type CommandTarget, isLocked} from "../target"
import {isList, isRawBlock, nodeAt, outward} from "../tree"
import {exitListItem} from "./exit"
import {indentListItems} from "./indent"
import {
  bareQuotedContinuationLine,
  continuationLineItem,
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
  const emptied = state.selection.ranges.length === 1 && bareQuotedContinuationLine(state, line.number)
  const itemLine = emptied && firstItemLine(state, emptied)
  if (itemLine)
    return insertStructure(target, {from: line.from, to: line.to, insert: nextListMarker(itemLine)})
  if (!continuationLineItem(state, line.number)) return false
  const prefix = quotePrefix(line.text)
  return insertStructure(target, {from: line.to, insert: `\n${prefix}\n${prefix}`})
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
  const later = visual && !ownLine && ranges.length === 1 ? listContinuationTarget(state, caret) : undefined
  const itemLine = later ? firstItemLine(state, later.reference) : ownLine
  if (!itemLine || (!later && caret < line.from + itemLine.contentStart)) return insertNewline(target)

  const isEmpty = !later && !line.text.slice(itemLine.contentStart).trim()
  const markerEnd = line.from + itemLine.lead.length + itemLine.marker.length
  const item = later?.reference ?? listItemAt(state, visual || isEmpty ? markerEnd : caret)
  if (!item) return insertNewline(target)

  const content = visual && !later && caret === line.to ? lastContentChild(item) : null
  const hasMore =
    content !== null && item.from === markerEnd - itemLine.marker.length && content.from > line.to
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
  let position = caret
  if (nested) position = endOfBlankLines(state, line) ?? caret
  else if (afterAll) position = state.doc.lineAt(listContentEnd(item)).to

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

  return insertStructure(target, {from: position, insert: text, further: changes.changes})
}
