import {isolateHistory} from "@codemirror/commands"
import {closingFence, codeContextAt} from "../../syntax"
import {visualFilter} from "./visual-filter"

/**
 * Formulas get their closing "$$" with the opening one. Who types it all the same, right above it, means to leave the
 * formula; a second one would open another, with all that follows in it.
 */
export const mathCloseFilter = visualFilter(transaction => {
  const {startState, newDoc, newSelection} = transaction
  if (!transaction.docChanged || !transaction.isUserEvent("input.type")) return transaction
  const {doc, selection} = startState
  const line = doc.lineAt(selection.main.head)
  const code = line.text.endsWith("$") ? codeContextAt(startState) : undefined
  const closing = code?.math ? closingFence(code.node) : undefined
  if (!code || !closing || closing.from !== line.to + 1 + code.prefix.length) return transaction
  if (newDoc.lineAt(newSelection.main.head).text !== `${code.prefix}$$`) return transaction

  const below = `\n${code.prefix}\n${code.prefix}`
  return {
    changes: [
      {from: line.from - 1, to: line.to},
      {from: closing.to, insert: below},
    ],
    selection: {anchor: closing.to + below.length - (line.to - line.from + 1)},
    annotations: isolateHistory.of("full"),
    userEvent: "input",
    scrollIntoView: true,
  }
})
