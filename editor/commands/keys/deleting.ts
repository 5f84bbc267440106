// Keys that delete from the caret on. With a selection, that goes.
import {
  deleteCharBackward,
  deleteCharForward,
  deleteGroupBackward,
  deleteGroupForward,
} from "@codemirror/commands"
import type {Command, EditorView} from "@codemirror/view"
import {lineTextStart, sourceRangeOf} from "../../syntax"
import {deleteStructure} from "../deletion"
import {keepBlockEnds} from "../deletion/code-blocks"
import {type Direction, deletionEvent} from "../deletion/delete"
import {deleteWord} from "../deletion/word"
import {replacing} from "../replace/selection"
import {isAtTextEdge} from "./horizontal"

const isSourceShown = ({state}: EditorView) => sourceRangeOf(state) !== null

/** Backspace (direction -1) and Delete: a letter, or what holds two lines or blocks apart. */
export const deleteLetter =
  (direction: Direction): Command =>
  view =>
    deleteStructure(view, direction, isSourceShown(view)) ||
    (direction < 0 ? deleteCharBackward : deleteCharForward)(view)

/** Where a line's text ends, deleting more than a letter is deleting what keeps the lines apart. */
const withinLine =
  (direction: Direction, command: Command): Command =>
  view =>
    !view.state.selection.main.empty || isAtTextEdge(view, direction)
      ? deleteLetter(direction)(view)
      : keepBlockEnds(direction)(view) || command(view)

export const deleteWordBeside = (direction: Direction) =>
  withinLine(direction, view =>
    isSourceShown(view)
      ? (direction < 0 ? deleteGroupBackward : deleteGroupForward)(view)
      : deleteWord(direction)(view),
  )

/** Deletes up to where the caret's line begins or ends; with `isWrapped`, the line that shows of a longer one. */
export const deleteToLineEdge = (direction: Direction, isWrapped = false) =>
  withinLine(direction, view => {
    const {state} = view
    const {main} = state.selection
    const {head} = main
    const edge = direction < 0 ? lineTextStart(state, head) : state.doc.lineAt(head).to
    const shown = isWrapped ? view.moveToLineBoundary(main, direction > 0).head : edge
    const end = direction < 0 ? Math.max(edge, shown) : Math.min(edge, shown)
    // Behind a heading's mark that shows, only that is left.
    if ((end - head) * direction <= 0) return deleteLetter(direction)(view)
    const range = {from: Math.min(head, end), to: Math.max(head, end)}
    view.dispatch(state.update(replacing(state, range), {userEvent: deletionEvent(direction)}))
    return true
  })
