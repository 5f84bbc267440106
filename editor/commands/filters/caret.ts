import {EditorSelection, type EditorState, type SelectionRange, Transaction} from "@codemirror/state"
import {
  clampCaretToContent,
  isDragging,
  lineContentStart,
  lineTextEnd,
  outsideFormats,
  sourceRangeIn,
  sourceRangeOf,
  type TextRange,
} from "../../syntax"
import {changeAwayFromCaret, isHistory} from "../../undo-history"
import {visualFilter} from "./visual-filter"

/** Moves a caret, keeping what the framework remembers of it. */
export const movedCaret = ({assoc, bidiLevel, goalColumn}: SelectionRange, position: number) =>
  EditorSelection.cursor(position, assoc, bidiLevel ?? undefined, goalColumn)

/**
 * Keeps carets, and selections that are dragged, out of the markers that the visual mode hides. No selection ends behind
 * the mark of a line break: without that, the line would run into the next one.
 */
export const caretClampFilter = visualFilter(
  transaction => {
    const {selection, startState} = transaction
    if (transaction.docChanged || !selection) return transaction
    const isDrag = isDragging(startState) && transaction.isUserEvent("select.pointer")
    const source = sourceRangeIn(transaction)
    const ranges = selection.ranges.map(range => {
      if (range.empty) return clampCaret(source, startState, range)
      const selected = isDrag ? withoutMarker(source, startState, range) : range
      return source ? selected : withoutBreak(startState, selected)
    })
    if (ranges.every((range, index) => range === selection.ranges[index])) return transaction
    return [transaction, {selection: EditorSelection.create(ranges, selection.mainIndex)}]
  },
  {inSource: true},
)

function clampCaret(source: TextRange | null, state: EditorState, range: SelectionRange) {
  const {head} = range
  if (source && head >= source.from && head <= source.to) return range
  const position = clampCaretToContent(state, head, state.selection.main.head)
  return position === head ? range : movedCaret(range, position)
}

/**
 * A caret that the user brings to the edge of a line's text goes outside of the formats there. Commands put it where they
 * mean it.
 */
export const outsideFormatsFilter = visualFilter(transaction => {
  const {selection, startState, docChanged} = transaction
  if (docChanged || !selection?.main.empty || !transaction.isUserEvent("select")) return transaction
  const {head} = selection.main
  const position = outsideFormats(startState, head, startState.selection.main.head)
  if (position === head) return transaction
  return [transaction, {selection: selection.replaceRange(movedCaret(selection.main, position))}]
})

/** A drag within an item's first line never selects the marker. */
function withoutMarker(source: TextRange | null, state: EditorState, range: SelectionRange) {
  const start = lineContentStart(state, range.from)
  if (!start?.listItemStart || range.to > start.line.to || range.from >= start.to) return range
  if (source && source.from <= start.to && source.to >= start.line.from) return range
  return EditorSelection.range(
    Math.max(range.anchor, start.to),
    Math.max(range.head, start.to),
    range.goalColumn,
    range.bidiLevel ?? undefined,
  )
}

function withoutBreak(state: EditorState, range: SelectionRange) {
  const [anchor, head] = [range.anchor, range.head].map(end => Math.min(end, lineTextEnd(state, end)))
  if (anchor === range.anchor && head === range.head) return range
  return EditorSelection.range(anchor!, head!, range.goalColumn, range.bidiLevel ?? undefined)
}

/** Whether a selection holds text that a transaction has just brought. Its ends may have changed sides with that. */
function holdsNewText({changes}: Transaction, {from, to}: SelectionRange) {
  let isNew = from > to
  changes.iterChangedRanges((_fromA, _toA, fromB, toB) => {
    isNew ||= Math.max(from, fromB) < Math.min(to, toB)
  })
  return isNew
}

/**
 * Moves a caret that undo or redo left where nothing shows to the text there. What is redone in place of a selection
 * isn't selected: the next letter would replace it.
 */
export function fixUndoSelection(transactions: readonly Transaction[]): readonly Transaction[] {
  const last = transactions.at(-1)
  if (!last || !transactions.some(isHistory)) return transactions
  const {state} = last
  const ranges = state.selection.ranges.map(range => {
    const isRedone = !range.empty && last.isUserEvent("redo") && holdsNewText(last, range)
    if (!range.empty && !isRedone) return range
    const head = Math.max(range.from, range.to)
    const position = sourceRangeOf(state) ? head : clampCaretToContent(state, head, head)
    return range.empty && position === head ? range : movedCaret(range, position)
  })
  if (ranges.every((range, index) => range === state.selection.ranges[index])) return transactions
  const correction = state.update({
    selection: EditorSelection.create(ranges, state.selection.mainIndex),
    annotations: Transaction.addToHistory.of(false),
    scrollIntoView: last.scrollIntoView && !changeAwayFromCaret(last),
    // What is tidied up where a caret leaves would be missing in the history: the next undo would put text elsewhere.
    filter: false,
  })
  return [...transactions, correction]
}
