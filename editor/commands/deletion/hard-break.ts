/*
 * Joins two lines of a paragraph parted by a hard break, deleting the mark, the line break and
 * what stands before the next line's text in one undo step. It answers false in code and where the
 * upper line has no such mark.
 */
import {
  codeContextAt,
  enclosing,
  hardBreakPattern,
  isBlankQuoteLine,
  isHardBreakTailLine,
  lineContentStart,
  listContinuationIndent,
} from "../../syntax"
import {listItemAt} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"

/** Length of the mark that breaks a line: only the last two of several blanks count. */
const breakWidth = (text: string) => (hardBreakPattern.test(text) ? (text.endsWith("\\") ? 1 : 2) : 0)

/** Backspace after, or Delete before, a line break within a paragraph joins the two lines. */
export const joinHardBreakLine =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined || codeContextAt(target.state, caret)) return false
    const {state} = target
    const {doc} = state
    const number = doc.lineAt(caret).number - (direction < 0 ? 1 : 0)
    if (number < 1 || number >= doc.lines) return false
    const broken = doc.line(number)
    const next = doc.line(number + 1)
    const width = breakWidth(broken.text)
    if (!width) return false

    const item = listItemAt(state, broken.to)
    const indent = item && listContinuationIndent(state, item)
    const textStart =
      indent !== undefined && next.text.startsWith(indent)
        ? next.from + indent.length
        : (lineContentStart(state, next.from)?.to ?? next.from)
    // In `- one  ` with `  two` below, the mark begins at 5 and the text at 10, so 5 to 10 goes
    // and `- one|two` is left.
    const from = broken.to - width
    // Delete works on either side of the mark, here at 5 or 7.
    if (direction < 0 ? caret !== textStart : caret !== from && caret !== broken.to) return false

    const paragraph = enclosing(state, broken.to, -1, "Paragraph", "Task")
    // A paragraph that ends earlier means the next line is another block.
    const continues = paragraph !== undefined && paragraph.to >= textStart
    const isTail = isBlankQuoteLine(next.text) && isHardBreakTailLine(state, next.number)
    if (!continues && !isTail) return false
    return deleteText(target, direction, {from, to: textStart, alone: true})
  }
