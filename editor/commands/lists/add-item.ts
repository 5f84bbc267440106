import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  type ItemLine,
  isBlankQuoteLine,
  lineContentStart,
  nextListMarker,
  quoteDepthOf,
  quotePrefix,
} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {insertStructure} from "../insert"
import type {CommandTarget} from "../target"
import {listContentEnd} from "./items"
import {ListChanges} from "./numbering"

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

/** Adds an item after another one, and renumbers those that follow. */
export function addItem(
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

  const changes = new ListChanges(state, visual, quoteDepthOf(itemLine.lead))
  // What follows stays inside the new item, whose number may be wider.
  const widened =
    marker.length - itemLine.contentStart - (itemLine.box ? "[ ] ".length - itemLine.box.length : 0)
  if (!afterAll && widened > 0) changes.shiftBelow(item, line.number, widened)
  const number = Number.parseInt(itemLine.marker, 10)
  if (!Number.isNaN(number)) changes.renumberAfter(item, number, 1)

  const further = changes.changes
  if (below !== undefined) return insertStructure(target, {from: below, insert: text, further})
  const {from, to, close, open, before = "", after = ""} = splitPointAt(state, caret)
  // At the start of a further line the item begins with that line.
  const isLineStart = line.from > item.from && caret === lineContentStart(state, caret)?.to
  const start = isLineStart ? Math.min(from, line.from - 1) : from
  // Blanks behind the marker would ask more indentation of the item's further lines: they stay above.
  const isLast = listContentEnd(item) <= line.to
  const blanks = open ? after : /^[ \t]*/.exec(state.sliceDoc(to, line.to))![0]
  return insertStructure(target, {
    from: start,
    to: isLast || open ? to : to + blanks.length,
    insert: close + before + (isLast ? text + after : blanks + text) + open,
    further,
  })
}
