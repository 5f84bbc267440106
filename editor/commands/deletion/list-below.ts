import {isolateHistory} from "@codemirror/commands"
import {StateEffect, Transaction} from "@codemirror/state"
import {
  isBlankQuoteLine,
  isListItem,
  isTextBlock,
  quoteDepthOf,
  quotePrefix,
  readItemLine,
} from "../../syntax"
import {listItemAt} from "../lists/items"
import {itemNumber, ListChanges} from "../lists/numbering"
import {Steps} from "../steps"

/**
 * Has a list that a deletion leaves right below text count from 1. With another number the editor would still show a
 * list, but whoever else reads the note would take it for text.
 */
export function countListBelow(transaction: Transaction): Transaction {
  const {newDoc, newSelection, startState, effects} = transaction
  const line = newDoc.lineAt(newSelection.main.head)
  if (!transaction.docChanged || line.number === newDoc.lines) return transaction
  const below = newDoc.line(line.number + 1)
  const start = readItemLine(below.text)
  if (!start || !/^(?!1\D)\d/.test(start.marker)) return transaction

  const steps = new Steps(startState)
  steps.add(transaction)
  const {state} = steps
  const item = listItemAt(state, below.from + start.lead.length, 1)
  const list = item?.parent
  const number = item && itemNumber(state, item)
  const isRightBelow = list?.from === item?.from && list?.prevSibling && isTextBlock(list.prevSibling)
  // On a blank line in an item, text may follow. Elsewhere a list may have been meant to begin with another number.
  const takesText = !isBlankQuoteLine(line.text) || isListItem(list?.parent)
  if (!number || !isRightBelow || !takesText) return transaction
  const renumbered = new ListChanges(state, true, quoteDepthOf(quotePrefix(below.text)))
  renumbered.setNumber(item, 1, number)
  renumbered.renumberAfter(item, number.value, 1 - number.value)
  const changes = state.changes(renumbered.changes)
  steps.apply({changes})
  const isolated = transaction.annotation(isolateHistory)
  return startState.update({
    ...steps.spec,
    effects: StateEffect.mapEffects(effects, changes),
    userEvent: transaction.annotation(Transaction.userEvent),
    annotations: isolated ? isolateHistory.of(isolated) : [],
    filter: false,
  })
}
