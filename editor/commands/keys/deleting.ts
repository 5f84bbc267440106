// Keys that delete from the caret on. Of a selection, all goes.
import {
  deleteCharBackward,
  deleteCharForward,
  deleteLineBoundaryBackward,
  deleteLineBoundaryForward,
} from "@codemirror/commands"
import type {Command, EditorView} from "@codemirror/view"
import {sourceRangeOf} from "../../syntax"
import {enterPictureBeside} from "../../visual"
import {deleteStructure} from "../deletion"
import {keepBlockEnds} from "../deletion/code-blocks"
import type {Direction} from "../deletion/delete"
import {deleteToLineEdge, deleteWord} from "../deletion/within-line"
import {deleteSourceWord} from "./words"

const isSourceShown = ({state}: EditorView) => sourceRangeOf(state) !== null

/** Backspace (direction -1) and Delete: a letter, or what holds two lines or blocks apart. */
export const deleteLetter =
  (direction: Direction): Command =>
  view => {
    const {doc, selection} = view.state
    if (!deleteStructure(view, direction, isSourceShown(view)))
      return (direction < 0 ? deleteCharBackward : deleteCharForward)(view)
    // A picture takes no text: the key leads to it, and the next one deletes it.
    const isUnchanged = view.state.selection.eq(selection) && view.state.doc.eq(doc)
    if (isUnchanged && selection.main.empty) enterPictureBeside(view, direction < 0)
    return true
  }

/** @param inSource what does the same where a block shows as source */
const deletingMore =
  (direction: Direction, inText: Command, inSource: Command): Command =>
  view =>
    view.state.selection.main.empty
      ? keepBlockEnds(direction)(view) || (!isSourceShown(view) && inText(view)) || inSource(view)
      : deleteLetter(direction)(view)

export const deleteWordBeside = (direction: Direction) =>
  deletingMore(direction, deleteWord(direction), deleteSourceWord(direction))

/** Up to the end of the line that shows, or with `isWhole` of all that it is wrapped from. */
export const deleteLineBeside = (direction: Direction, isWhole = false) =>
  deletingMore(
    direction,
    view => {
      const {head} = view.moveToLineBoundary(view.state.selection.main, direction > 0)
      return deleteToLineEdge(direction, isWhole ? undefined : head)(view)
    },
    direction < 0 ? deleteLineBoundaryBackward : deleteLineBoundaryForward,
  )
