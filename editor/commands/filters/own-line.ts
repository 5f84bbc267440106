import {codeContextAt, isBlankQuoteLine, lineContentStart} from "../../syntax"
import {missingGaps} from "../empty-line"
import {visualFilter} from "./visual-filter"

/**
 * What is typed on an empty line belongs where the line stands: to the code around it, behind what its quote or list
 * puts before each line, and else to a paragraph of its own, not to the text right above or below.
 */
export const ownLineFilter = visualFilter(
  transaction => {
    const {startState, changes} = transaction
    if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
    const {main, ranges} = startState.selection
    const line = startState.doc.lineAt(main.head)
    if (ranges.length > 1 || !main.empty || !isBlankQuoteLine(line.text)) return transaction
    let typed: {from: number; to: number} | undefined
    changes.iterChanges((from, to, fromB, toB, text) => {
      // A quote that is begun here has a rule of its own.
      if (from === main.head && to === from && /^(?!>$)\s*\S/.test(text.line(1).text))
        typed = {from: fromB, to: toB}
    })
    if (!typed) return transaction

    const code = codeContextAt(startState)
    const start = code?.fenced ? (lineContentStart(startState, main.head)?.to ?? line.from) : 0
    const missing = code?.fenced ? code.prefix.slice(start - line.from) : ""
    const {above, below} = missingGaps(startState, main.head) ?? {above: "", below: ""}
    if (!missing && !above && !below) return transaction
    const selection = transaction.newSelection.main
    const shift = missing.length + above.length
    return [
      transaction,
      {
        changes: [
          {from: line.from, insert: above},
          {from: typed.from, insert: missing},
          {from: typed.to, insert: below},
        ],
        selection: {anchor: selection.anchor + shift, head: selection.head + shift},
        sequential: true,
      },
    ]
  },
  {whileComposing: true},
)
