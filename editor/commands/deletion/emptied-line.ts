/*
 * Removes a blank line for which `deletionGapOf` still reports a gap; without one it answers false
 * and the key passes on. Backspace leads to the nearest filled line above, Delete pulls up the
 * line directly below.
 */
import {breakWidth, deletionGapOf, isBlankQuoteLine, lineContentStart} from "../../syntax"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"

/** A line of a paragraph that has just lost its last letter goes with the next key, and the lines around it stay together. */
export const deleteEmptiedLine =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const {state} = target
    const {doc} = state
    const caret = editableCaret(target)
    const gap = deletionGapOf(state)
    if (caret === undefined || !gap) return false
    const line = doc.lineAt(caret)
    if (!isBlankQuoteLine(line.text)) return false
    const isFirst = gap.from === line.from
    if (direction < 0) {
      let number = line.number - 1
      while (number > 1 && isBlankQuoteLine(doc.line(number).text)) number--
      if (number < 1) return false
      const above = doc.line(number)
      if (isFirst) return deleteText(target, -1, {...gap, caret: above.to})
      // The mark of a hard break above goes too, since nothing is left for it to break.
      return deleteText(target, -1, {from: above.to - breakWidth(above.text), to: line.to})
    }
    if (line.number === doc.lines || isBlankQuoteLine(doc.line(line.number + 1).text)) return false
    const next = doc.line(line.number + 1)
    const start = lineContentStart(state, next.from)?.to ?? next.from
    // The next line moves to `line.from`, so its text start moves by the same distance.
    return deleteText(target, 1, {from: line.from, to: next.from, caret: line.from + start - next.from})
  }
