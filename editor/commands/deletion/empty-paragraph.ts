import type {EditorState, Line} from "@codemirror/state"
import {blankRunAt, type TextRange, topNode} from "../../syntax"
import type {Direction} from "./delete"

/** The empty paragraph that shows right above (direction -1) or below a line, with the blank line that sets it apart. */
export function emptyParagraphBeside(
  state: EditorState,
  line: Line,
  direction: Direction,
): TextRange | undefined {
  const {doc} = state
  const run = blankRunAt(state, topNode(state), line.number + direction)
  if (!run || run.last === run.first || run.inList) return
  const [first, last] = direction < 0 ? [run.last - 1, run.last] : [run.first, run.first + 1]
  const shows = [first - 1, first, last, last + 1].some(
    number => number >= run.first && number <= run.last && run.keepAt(number),
  )
  if (!shows) return
  return direction < 0 ? {from: doc.line(first).from, to: line.from} : {from: line.to, to: doc.line(last).to}
}
