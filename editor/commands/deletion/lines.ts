import {isolateHistory} from "@codemirror/commands"
import type {EditorState, Line} from "@codemirror/state"
import {
  blankRunAt,
  breakWidth,
  codeContextAt,
  deletionGapOf,
  enclosing,
  isBlankQuoteLine,
  isHardBreakTailLine,
  ownTextStart,
  type TextRange,
  textLineBeside,
} from "../../syntax"
import {furtherLineStart} from "../lists/items"
import {replacing} from "../replace/selection"
import {textAt} from "../replace/text-at"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText, deletionEvent} from "./delete"

/** Deletes what is between two texts, which then are one. */
function joinTexts({state, dispatch}: CommandTarget, direction: Direction, between: TextRange): true {
  const userEvent = deletionEvent(direction)
  dispatch(state.update(replacing(state, between), {userEvent, annotations: isolateHistory.of("full")}))
  return true
}

/** Backspace after, or Delete before, a line break within a paragraph joins the two lines. */
export const joinLines =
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

    const container = enclosing(state, broken.to, -1, "ListItem", "Blockquote")
    const textStart = furtherLineStart(state, container, next)
    const from = broken.to - width
    if (direction < 0 ? caret !== textStart : caret !== from && caret !== broken.to) return false

    const paragraph = enclosing(state, broken.to, -1, "Paragraph", "Task")
    const continues = paragraph !== undefined && paragraph.to >= textStart
    const isTail = width > 0 && isBlankQuoteLine(next.text) && isHardBreakTailLine(state, next.number)
    if (!continues && !isTail) return false
    // The head of an alert takes no text.
    if (continues && textAt(state, textStart)?.start === textStart) return true
    const range = {from, to: textStart}
    return isTail
      ? deleteText(target, direction, {...range, alone: true})
      : joinTexts(target, direction, range)
  }

const isOwnBlock = (state: EditorState, position: number, side: -1 | 1) =>
  enclosing(state, position, side, "FencedCode", "HTMLBlock", "Table") !== undefined

/**
 * Where no other rule applies, a line's text goes to the end of the line above without its markers. Into code and
 * tables no text goes, nor out of them.
 */
export const joinAnyLines =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const {state} = target
    const {doc} = state
    const number = doc.lineAt(caret).number + (direction < 0 ? 0 : 1)
    if (number < 2 || number > doc.lines) return false
    const [above, line] = [doc.line(number - 1), doc.line(number)]
    const textStart = ownTextStart(state, line.from)
    if (caret !== (direction < 0 ? textStart : above.to)) return false
    const isBlank = !state.sliceDoc(textStart, line.to).trim()
    if (!isBlank && (isOwnBlock(state, above.to, -1) || isOwnBlock(state, textStart, 1))) return true
    if (isBlank) return deleteText(target, direction, {from: above.to, to: textStart})
    return joinTexts(target, direction, {from: above.to, to: textStart})
  }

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
    // What an item holds below its emptied first line takes the place of that.
    const isItemLine = !isBlankQuoteLine(line.text)
    if (isItemLine && gap.from === caret && gap.to > line.to) return deleteText(target, direction, gap)
    if (isItemLine) return false
    const isFirst = gap.from === line.from
    if (direction < 0) {
      const above = textLineBeside(doc, line, -1)
      if (!above) return false
      if (isFirst) return deleteText(target, -1, {...gap, caret: above.to})
      return deleteText(target, -1, {from: above.to - breakWidth(above.text), to: line.to})
    }
    if (line.number === doc.lines || isBlankQuoteLine(doc.line(line.number + 1).text)) return false
    const next = doc.line(line.number + 1)
    const start = ownTextStart(state, next.from)
    return deleteText(target, 1, {from: line.from, to: next.from, caret: line.from + start - next.from})
  }

/** The empty paragraph that shows right above (direction -1) or below a line, with the blank line that sets it apart. */
export function emptyParagraphBeside(
  state: EditorState,
  line: Line,
  direction: Direction,
): TextRange | undefined {
  const {doc} = state
  const run = blankRunAt(state, line.number + direction)
  if (!run || run.last === run.first || run.inList) return
  const [first, last] = direction < 0 ? [run.last - 1, run.last] : [run.first, run.first + 1]
  const shows = [first - 1, first, last, last + 1].some(
    number => number >= run.first && number <= run.last && run.keepAt(number),
  )
  if (!shows) return
  return direction < 0 ? {from: doc.line(first).from, to: line.from} : {from: line.to, to: doc.line(last).to}
}
