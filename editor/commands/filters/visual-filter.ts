import {EditorState, type Extension, type Transaction, type TransactionSpec} from "@codemirror/state"
import {isComposing, sourceRangeOf, visualModeFacet} from "../../syntax"

type Filter = (transaction: Transaction) => TransactionSpec | readonly TransactionSpec[]

/** Whether the user types. */
export const isTyping = (transaction: Transaction) =>
  transaction.docChanged && transaction.isUserEvent("input.type")

/** What a change puts at a caret without a selection, and where that stands afterwards. */
export function insertedAtCaret({changes, startState}: Transaction) {
  const {head, empty} = startState.selection.main
  let inserted: {from: number; to: number; text: string} | undefined
  changes.iterChanges((from, to, fromB, toB, text) => {
    if (empty && from === head && to === head) inserted = {from: fromB, to: toB, text: text.toString()}
  })
  return inserted
}

/** Whether the user's own typing, pasting or deleting changes the text, not a command that arranges it. */
export const isTextEdit = (transaction: Transaction) =>
  transaction.docChanged &&
  ["delete", "input"].some(event => transaction.isUserEvent(event)) &&
  !["input.replace", "input.format", "input.indent"].some(event => transaction.isUserEvent(event))

const filterWhile = (isMeant: (state: EditorState) => boolean, filter: Filter): Extension =>
  EditorState.transactionFilter.of(transaction => {
    const {startState} = transaction
    return isMeant(startState) && !isComposing(startState) ? filter(transaction) : transaction
  })

interface Scope {
  /** Filters also while a block shows as source. */
  inSource?: boolean
}

/** A transaction filter of the visual mode. */
export const visualFilter = (filter: Filter, {inSource = false}: Scope = {}): Extension =>
  filterWhile(state => state.facet(visualModeFacet) && (inSource || sourceRangeOf(state) === null), filter)

/** A transaction filter of the source mode. */
export const sourceModeFilter = (filter: Filter): Extension =>
  filterWhile(state => !state.facet(visualModeFacet), filter)
