import type {EditorState} from "@codemirror/state"
import {codeContextAt, deletionGapOf, isBlankQuoteLine, lineContentStart} from "../../syntax"
import {missingGaps} from "../empty-line"
import {visualFilter} from "./visual-filter"

/** What an empty line at the caret lacks for text on it to belong to the line alone. */
function missingOnLine(state: EditorState) {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.head)
  if (ranges.length > 1 || !main.empty || !isBlankQuoteLine(line.text)) return
  const code = codeContextAt(state)
  const start = code?.fenced ? (lineContentStart(state, main.head)?.to ?? line.from) : 0
  const prefix = code?.fenced ? code.prefix.slice(start - line.from) : ""
  const {above, below} = missingGaps(state, main.head) ?? {above: "", below: ""}
  return prefix || above || below ? {line, above, prefix, below} : undefined
}

/**
 * What is typed on an empty line belongs where the line stands: to the code around it, behind what its quote or list
 * puts before each line, and else to a paragraph of its own, not to the text right above or below.
 */
export const ownLineFilter = visualFilter(transaction => {
  const {startState, changes} = transaction
  if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
  // A line that has just lost its text gets new one in its place.
  if (deletionGapOf(startState)) return transaction
  const {head} = startState.selection.main
  let typed: {from: number; to: number} | undefined
  changes.iterChanges((from, to, fromB, toB, text) => {
    // A quote that is begun here has a rule of its own.
    if (from === head && to === from && /^(?!>$)\s*\S/.test(text.line(1).text)) typed = {from: fromB, to: toB}
  })
  const missing = typed && missingOnLine(startState)
  if (!typed || !missing) return transaction

  const {line, above, prefix, below} = missing
  const selection = transaction.newSelection.main
  const shift = prefix.length + above.length
  return [
    transaction,
    {
      changes: [
        {from: line.from, insert: above},
        {from: typed.from, insert: prefix},
        {from: typed.to, insert: below},
      ],
      selection: {anchor: selection.anchor + shift, head: selection.head + shift},
      sequential: true,
    },
  ]
})
