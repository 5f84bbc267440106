import {codeContextAt, isEmptyClosedFence} from "../../syntax"
import {visualFilter} from "./visual-filter"

/** Puts text typed into an empty block of code on a line of its own, above the closing fence. */
export const emptyFenceTypingFilter = visualFilter(transaction => {
  const {startState, changes} = transaction
  if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
  const code = codeContextAt(startState)
  if (!isEmptyClosedFence(startState, code)) return transaction
  let end: number | undefined
  changes.iterChanges((fromA, toA, _fromB, toB, text) => {
    if (fromA === code.from && toA === code.from && text.length) end = toB
  })
  if (end === undefined) return transaction
  return [
    transaction,
    {
      changes: {from: end, insert: `\n${code.prefix}`},
      selection: transaction.newSelection,
      sequential: true,
    },
  ]
})
