import {isolateHistory} from "@codemirror/commands"
import {Transaction, type TransactionSpec} from "@codemirror/state"
import {clearDraftFence, closingFence, codeContextAt, draftFence, isEmptyClosedFence} from "../../syntax"
import {fenceAutoCloseInsertion} from "../fences/closing"
import {extendFencesOnEdit} from "../fences/extend"
import {indentCodeLine, runInCodeBlock} from "../fences/run-in-code"
import {isTyping, sourceModeFilter, visualFilter} from "./visual-filter"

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

/** Closes the fence that is being typed when the caret leaves its line. */
export const fenceCloseOnLeaveFilter = visualFilter(transaction => {
  const {selection, startState} = transaction
  const draft =
    !startState.readOnly && !transaction.docChanged && selection ? draftFence(startState) : undefined
  if (!draft || !selection) return transaction
  const line = startState.doc.lineAt(draft.from)
  if (selection.ranges.every(({from, to}) => from >= line.from && to <= line.to)) return transaction
  const closing = fenceAutoCloseInsertion(startState, line.from)
  if (!closing) return transaction
  const {from, insert} = closing
  return [
    transaction,
    {
      changes: {from, insert},
      sequential: true,
      effects: clearDraftFence.of(),
      annotations: [isolateHistory.of("full"), Transaction.userEvent.of("input.format")],
    },
  ]
})

/** Keeps a line typed or pasted into a block of code, or the open source of a diagram, from closing the block. */
export const fenceExtensionFilter = visualFilter(extendFencesOnEdit, {inSource: true})

/** What closes a block of code, such as "}", goes back to where that began, as in the code editor. */
function indentTypedCode(transaction: Transaction) {
  const {startState, newDoc, newSelection} = transaction
  if (!isTyping(transaction)) return transaction
  const rules = startState.languageDataAt<RegExp>("indentOnInput", startState.selection.main.head)
  const code = rules.length ? codeContextAt(startState) : undefined
  if (!code?.fenced) return transaction
  const {head} = newSelection.main
  const typed = newDoc.sliceString(newDoc.lineAt(head).from + code.prefix.length, head)
  const typedCode = rules.some(rule => rule.test(typed)) ? codeContextAt(transaction.state) : undefined
  if (!typedCode) return transaction
  const specs: TransactionSpec[] = [transaction]
  const dispatch = ({changes}: Transaction) => specs.push({changes, sequential: true})
  runInCodeBlock({state: transaction.state, dispatch}, typedCode, indentCodeLine)
  return specs
}

export const codeIndentFilter = [visualFilter(indentTypedCode), sourceModeFilter(indentTypedCode)]

/**
 * In the source mode a closing fence goes back to where its block began. Left where the code above is indented, it may
 * close nothing, and what follows would be code.
 */
export const typedFenceFilter = sourceModeFilter(transaction => {
  const {startState, newDoc, newSelection} = transaction
  if (!isTyping(transaction)) return transaction
  const line = newDoc.lineAt(newSelection.main.head)
  const fence = /[ \t](`{3,}|~{3,})$/.exec(line.text)?.[1]
  const code = fence ? codeContextAt(startState) : undefined
  const opening = code?.fenced ? code.node.firstChild : undefined
  if (!code || !opening || startState.sliceDoc(opening.from, opening.to) !== fence) return transaction
  const from = line.from + code.prefix.length
  const to = line.to - fence.length
  if (from >= to || newDoc.sliceString(from, to).trim()) return transaction
  return [transaction, {changes: {from, to}, sequential: true}]
})

/**
 * Formulas get their closing "$$" with the opening one. Who types it all the same, right above it, means to leave the
 * formula; a second one would open another, with all that follows in it.
 */
export const mathCloseFilter = visualFilter(
  transaction => {
    const {startState, newDoc, newSelection} = transaction
    if (!isTyping(transaction)) return transaction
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
  },
  {inSource: true},
)
