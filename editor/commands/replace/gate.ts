import {Transaction} from "@codemirror/state"
import {isTextEdit, visualFilter} from "../filters/visual-filter"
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

/**
 * Every edit of the user's that takes text away passes here: what a key or command of ours makes has its form already,
 * what the framework, a plugin or an input method makes gets it.
 */
export const editGate = visualFilter(
  transaction => {
    const {startState} = transaction
    if (!transaction.docChanged || !isTextEdit(transaction) || transaction.annotation(arranged))
      return transaction
    const insert = replacementOf(transaction)
    if (insert === undefined) return transaction
    return {
      ...replacing(startState, startState.selection.main, insert),
      effects: transaction.effects,
      userEvent: transaction.annotation(Transaction.userEvent),
      scrollIntoView: transaction.scrollIntoView,
    }
  },
  {inSource: true},
)
