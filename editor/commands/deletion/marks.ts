import {emptyMarksOf, nodeAt, outward} from "../../syntax"
import {gapAbove, gapBelow} from "../paragraph-gaps"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"
import {contentStart} from "./neighbours"

/** Marks with only the caret between them go together. */
export const deleteEmptyMarks =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const marks = emptyMarksOf(target.state)
    return marks !== null && editableCaret(target) !== undefined && deleteText(target, direction, marks)
  }

/** Backspace right before a heading's text makes a paragraph of it. */
export function deleteHeadingMark(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const heading = [...outward(nodeAt(state, caret, -1))].find(({name}) => name.startsWith("ATXHeading"))
  if (!heading || caret !== contentStart(state, heading)) return false
  const {from, to} = heading
  const closing = heading.getChildren("HeaderMark")[1]
  const textEnd = closing ? from + state.sliceDoc(from, closing.from).trimEnd().length : to
  const behind = {from: Math.max(caret, textEnd), to, insert: gapBelow(state, heading)}
  return deleteText(target, -1, {from, to: caret, insert: gapAbove(state, heading), further: [behind]})
}
