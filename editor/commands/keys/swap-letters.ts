import {findClusterBreak, type StateCommand} from "@codemirror/state"
import {lineTextStart, nodeAt} from "../../syntax"
import {isEmphasisMark} from "../inline-markup/marks"
import {editableCaret} from "../target"

/** Swaps the letters around the caret, at a line's end the two in front of it. Formats and lines stay what they are. */
export const swapLetters: StateCommand = target => {
  const {state} = target
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const line = state.doc.lineAt(caret)
  const offset = caret - line.from
  const middle = caret === line.to ? findClusterBreak(line.text, offset, false) : offset
  const [start, end] = [false, true].map(forward => findClusterBreak(line.text, middle, forward)) as [
    number,
    number,
  ]
  const [from, to] = [line.from + start, line.from + end]
  const [before, after] = [nodeAt(state, from, 1), nodeAt(state, to, -1)]
  const isOneText =
    before.from === after.from && before.to === after.to && !/Mark(?:er)?$|^InlineMath$/.test(before.name)
  if (from < lineTextStart(state, caret) || start === middle || middle === end || !isOneText) return false
  const insert = line.text.slice(middle, end) + line.text.slice(start, middle)
  // With a blank at its edge, a format would be none.
  const isAfterMark = isEmphasisMark(nodeAt(state, from, -1))
  const isBeforeMark = isEmphasisMark(nodeAt(state, to, 1))
  if ((isAfterMark && /^\s/.test(insert)) || (isBeforeMark && /\s$/.test(insert))) return false
  target.dispatch(
    state.update({
      changes: {from, to, insert},
      selection: {anchor: to},
      scrollIntoView: true,
      userEvent: "move.character",
    }),
  )
  return true
}
