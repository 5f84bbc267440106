import {draftFence, isPendingRuleLine, nodeAt, outward, quotePrefix} from "../../syntax"
import {visualFilter} from "./visual-filter"

const blocks = new Set(["HorizontalRule", "FencedCode", "Table", "HTMLBlock"])

/** Text typed right in front of a rule, code, HTML or a table goes above it: on their first line it would destroy them. */
export const aboveBlockFilter = visualFilter(
  transaction => {
    const {startState, changes} = transaction
    if (!transaction.docChanged || !transaction.isUserEvent("input.type")) return transaction
    const {head, empty} = startState.selection.main
    const block = [...outward(nodeAt(startState, head, 1))].find(({name}) => blocks.has(name))
    if (!empty || block?.from !== head || draftFence(startState) || isPendingRuleLine(startState, head))
      return transaction
    let end: number | undefined
    changes.iterChanges((from, to, _fromB, toB) => {
      if (from === head && to === head) end = toB
    })
    if (end === undefined) return transaction
    const line = startState.doc.lineAt(head)
    const prefix = quotePrefix(line.text)
    const insert = `\n${prefix.trimEnd()}\n${prefix}`
    return [
      transaction,
      {changes: {from: end, insert}, selection: transaction.newSelection, sequential: true},
    ]
  },
  {whileComposing: true},
)
