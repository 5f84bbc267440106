import {Transaction} from "@codemirror/state"
import {nodeAt, type TextRange} from "../../syntax"
import {isTextEdit, visualFilter} from "../filters/visual-filter"
import {isFormatMark} from "../inline-markup/marks"
import {arranged} from "./arranged"
import {replacing} from "./selection"

/** What a transaction puts in the place of the selection; nothing when it changes anything else. */
function replacementOf({changes, startState}: Transaction): string | undefined {
  const {main} = startState.selection
  let replacement: string | undefined
  let count = 0
  // The framework adds to the selection the widgets in which it ends.
  changes.iterChanges((from, to, _fromB, _toB, text) => {
    count++
    if (from <= main.from && to >= main.to) replacement = text.toString()
  })
  return count === 1 && !main.empty ? replacement : undefined
}

/** The letters that a key takes from between two formats: the marks of both would read as others side by side. */
function lettersBetweenMarks({changes, startState}: Transaction): TextRange | undefined {
  let letters: TextRange | undefined
  changes.iterChanges((from, to, _fromB, _toB, text) => {
    if (!text.length && from < to) letters = {from, to}
  })
  if (!letters) return
  const [before, after] = [nodeAt(startState, letters.from, -1), nodeAt(startState, letters.to, 1)]
  const touch = before.to === letters.from && after.from === letters.to
  const closes = before.prevSibling !== null && after.prevSibling === null
  return touch && closes && [before, after].every(isFormatMark) ? letters : undefined
}

/**
 * Every edit of the user's that takes text away passes here: what a key or command of ours makes has its form already,
 * what the framework, a plugin or an input method makes gets it.
 */
export const editGate = visualFilter(
  transaction => {
    const {startState} = transaction
    if (!isTextEdit(transaction) || transaction.annotation(arranged)) return transaction
    const letters = startState.selection.main.empty ? lettersBetweenMarks(transaction) : undefined
    const insert = letters ? "" : replacementOf(transaction)
    if (insert === undefined) return transaction
    return {
      ...replacing(startState, letters ?? startState.selection.main, insert),
      effects: transaction.effects,
      userEvent: transaction.annotation(Transaction.userEvent),
      scrollIntoView: transaction.scrollIntoView,
    }
  },
  {inSource: true},
)
