import type {EditorState, StateCommand} from "@codemirror/state"
import {
  emptyMarksOf,
  isTextBlock,
  lineTextStart,
  nodeAt,
  outermostFormatAt,
  outward,
  textMarkOn,
} from "../../syntax"
import {lineStartBelow, missingGaps} from "../empty-line"
import {parsedAtCaret} from "../keys/parsed-text"
import {markersEnd} from "../lists/markers-end"
import {gapAbove, gapBelow} from "../paragraph-gaps"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText, deletionEvent} from "./delete"

/** Marks with only the caret between them go together. */
export const deleteEmptyMarks =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const marks = emptyMarksOf(target.state)
    return marks !== null && editableCaret(target) !== undefined && deleteText(target, direction, marks)
  }

/** Where a caret within the marks that begin or end a block's text stands for a reader: at the edge of the block. */
function besideBlock(state: EditorState, caret: number, direction: Direction): number | undefined {
  const format = outermostFormatAt(state, caret, direction)
  if (!format) return
  const position = direction < 0 ? format.from : format.to
  const line = state.doc.lineAt(position)
  const edge = direction < 0 ? lineTextStart(state, position) : line.to
  // Blanks in front of the text are a part of it.
  const start = line.from + markersEnd(state, line)
  const isBehindBlanks = direction < 0 && start < position && !state.sliceDoc(start, position).trim()
  return isBehindBlanks ? start : position === edge ? position : undefined
}

/** Lets a key that joins blocks do so from within the marks at their edges, where Enter puts the caret. */
export const fromWithinMarks =
  (direction: Direction, command: StateCommand) =>
  (target: CommandTarget): boolean => {
    const {state} = target
    const caret = editableCaret(target)
    const anchor = caret === undefined ? undefined : besideBlock(state, caret, direction)
    if (anchor === undefined) return false
    const moved = state.update({selection: {anchor}, filter: false}).state
    return command({
      state: moved,
      dispatch({changes, newSelection: selection}) {
        const userEvent = deletionEvent(direction)
        target.dispatch(state.update({changes, selection, userEvent, scrollIntoView: true, filter: false}))
      },
    })
  }

/** Backspace right behind the mark of a heading or the label of a footnote makes a paragraph of what follows. */
export function deleteTextMark(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const mark = textMarkOn(state, caret)
  if (!mark || caret !== mark.to) return false
  const {from} = mark
  const block = [...outward(nodeAt(state, from, 1))].find(isTextBlock)
  if (!block || caret === state.doc.lineAt(caret).to) {
    const emptied = state.update({changes: {from, to: caret}, filter: false}).state
    const {above, below} = missingGaps(parsedAtCaret(emptied), from) ?? {above: "", below: ""}
    const start = lineStartBelow(state, from, above)
    const insert = start.text + below
    return deleteText(target, -1, {from: start.from, to: caret, insert, caret: from + above.length})
  }
  const {to} = block
  const closing = block.getChildren("HeaderMark")[1]
  const textEnd = closing ? from + state.sliceDoc(from, closing.from).trimEnd().length : to
  const behind = {from: Math.max(caret, textEnd), to, insert: gapBelow(state, block)}
  const start = lineStartBelow(state, from, gapAbove(state, block))
  return deleteText(target, -1, {from: start.from, to: caret, insert: start.text, further: [behind]})
}
