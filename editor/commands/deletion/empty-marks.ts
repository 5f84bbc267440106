import {emptyMarksOf} from "../../syntax"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"

/** Marks with only the caret between them go together. */
export const deleteEmptyMarks =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const marks = emptyMarksOf(target.state)
    return marks !== null && editableCaret(target) !== undefined && deleteText(target, direction, marks)
  }
