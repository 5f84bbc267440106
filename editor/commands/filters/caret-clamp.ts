/*
 * Adjusts selections before they are applied, so that carets and drags stay out of hidden markers.
 * The filter hands each empty range to one helper and, during a pointer drag, each other range to
 * the second. Both leave alone what touches the range shown as source.
 */
import {EditorSelection, EditorState, type SelectionRange, type Transaction} from "@codemirror/state"
import {clampCaretToContent, lineContentStart} from "../../syntax"
import type {EditingContext} from "../context"

/** Moves a caret, keeping what the framework remembers of it. */
export const movedCaret = ({assoc, bidiLevel, goalColumn}: SelectionRange, position: number) =>
  EditorSelection.cursor(position, assoc, bidiLevel ?? undefined, goalColumn)

/** Keeps carets, and selections that are dragged, out of the markers that the visual mode hides. */
export const caretClampFilter = (editor: EditingContext) =>
  EditorState.transactionFilter.of(transaction => {
    const {selection, startState} = transaction
    // Positions are looked up in the start state, which wouldn't fit a selection made for a
    // changed document.
    if (editor.mode === "source" || editor.composing || transaction.docChanged || !selection)
      return transaction
    const isDrag = editor.dragging && transaction.isUserEvent("select.pointer")
    const ranges = selection.ranges.map(range => {
      if (range.empty) return clampCaret(editor, startState, range)
      return isDrag ? withoutMarker(editor, startState, range) : range
    })
    // The helpers return the same object for a range they leave alone, so comparing identities is
    // enough.
    if (ranges.every((range, index) => range === selection.ranges[index])) return transaction
    return [transaction, {selection: EditorSelection.create(ranges, selection.mainIndex)}]
  })

function clampCaret({sourceRange}: EditingContext, state: Transaction["startState"], range: SelectionRange) {
  const {head} = range
  if (sourceRange && head >= sourceRange.from && head <= sourceRange.to) return range
  const position = clampCaretToContent(state, head, state.selection.main.head)
  return position === head ? range : movedCaret(range, position)
}

/** A drag within an item's first line never selects the marker. */
function withoutMarker(
  {sourceRange}: EditingContext,
  state: Transaction["startState"],
  range: SelectionRange,
) {
  const start = lineContentStart(state, range.from)
  if (!start?.listItemStart || range.to > start.line.to || range.from >= start.to) return range
  if (sourceRange && sourceRange.from <= start.to && sourceRange.to >= start.line.from) return range
  // Raising both ends keeps the direction: with content from 2, a drag from 4 back to 0 becomes 4
  // to 2.
  return EditorSelection.range(
    Math.max(range.anchor, start.to),
    Math.max(range.head, start.to),
    range.goalColumn,
    range.bidiLevel ?? undefined,
  )
}
