import type {EditorState} from "@codemirror/state"
import {findClusterBreak} from "@codemirror/state"
import {codeContextAt, lineContentStart, type TextRange} from "../../syntax"
import {leavesWithin} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {partOf} from "../replace/text"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deletionEvent} from "./delete"
import {deleteEmptyMarks} from "./marks"

/** Where the word beside a caret ends, as a number of characters; blanks right at the caret belong to it. */
function wordLength(state: EditorState, text: string, direction: Direction): number {
  const categorize = state.charCategorizer(state.selection.main.head)
  const isForward = direction > 0
  let position = isForward ? 0 : text.length
  let category: number | undefined
  while (isForward ? position < text.length : position > 0) {
    const next = findClusterBreak(text, position, isForward)
    const character = text.slice(Math.min(position, next), Math.max(position, next))
    const own = categorize(character)
    if (category !== undefined && own !== category) break
    if (character.trim() || category !== undefined) category = own
    position = next
  }
  return isForward ? position : text.length - position
}

/** The text that shows between a caret and an end of its line, and the word in it next to the caret. */
function wordBeside(state: EditorState, caret: number, direction: Direction): TextRange | undefined {
  const line = state.doc.lineAt(caret)
  const start = lineContentStart(state, caret)?.to ?? line.from
  const [from, to] = direction < 0 ? [Math.min(start, caret), caret] : [caret, line.to]
  const [leaf] = leavesWithin(state, {from: caret, to: caret})
  if (leaf?.kind !== "text") return
  const {source, pieces} = partOf(state, leaf, Math.max(from, leaf.from), Math.min(to, leaf.to))
  const characters = pieces.flatMap(piece =>
    Array.from({length: piece.to - piece.from}, (_, index) => piece.from + index),
  )
  const text = characters.map(index => source[index]).join("")
  const length = wordLength(state, text, direction)
  if (!length) return
  const base = Math.max(from, leaf.from)
  return direction < 0
    ? {from: base + characters.at(-length)!, to: caret}
    : {from: caret, to: base + characters[length - 1]! + 1}
}

function codeBlockAt(state: EditorState, caret: number) {
  const code = codeContextAt(state, caret)
  return code !== undefined && !code.inline
}

/** Ctrl with Backspace or Delete: takes the word that shows there, whatever marks stand between. */
export const deleteWord =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined || codeBlockAt(target.state, caret)) return false
    if (deleteEmptyMarks(direction)(target)) return true
    const word = wordBeside(target.state, caret, direction)
    // Marks alone are no word.
    if (!word) return true
    target.dispatch(target.state.update(replacing(target.state, word), {userEvent: deletionEvent(direction)}))
    return true
  }
