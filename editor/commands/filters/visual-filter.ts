import {EditorState, type Extension, type Transaction, type TransactionSpec} from "@codemirror/state"
import {isComposing, sourceRangeOf, visualModeFacet} from "../../syntax"

type Filter = (transaction: Transaction) => TransactionSpec | readonly TransactionSpec[]

interface Scope {
  /** Filters also while a block shows as source. */
  inSource?: boolean
  /** Filters in the source mode too. */
  inAllModes?: boolean
}

/** Whether the user's own typing, pasting or deleting changes the text, not a command that arranges it. */
export const isTextEdit = (transaction: Transaction) =>
  ["delete", "input"].some(event => transaction.isUserEvent(event)) &&
  !["input.replace", "input.format", "input.indent"].some(event => transaction.isUserEvent(event))

/** A transaction filter of the visual mode. */
export const visualFilter = (filter: Filter, {inSource, inAllModes}: Scope = {}): Extension =>
  EditorState.transactionFilter.of(transaction => {
    const {startState} = transaction
    const isOff =
      (!inAllModes && !startState.facet(visualModeFacet)) ||
      (!inSource && sourceRangeOf(startState) !== null) ||
      isComposing(startState)
    return isOff ? transaction : filter(transaction)
  })
