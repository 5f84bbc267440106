import {isBlankQuoteLine, quotePrefix, sameQuotePrefix} from "../shared"
import type {CommandTarget} from "../target"

/** Turns the empty item on the caret's line into an empty paragraph that belongs to no item. */
export function exitListItem({state, dispatch}: CommandTarget, visual = true): true {
  const line = state.doc.lineAt(state.selection.main.head)
  const prefix = quotePrefix(line.text)
  const above = line.number > 1 && !isBlankQuoteLine(state.doc.line(line.number - 1).text)
  const next = line.number < state.doc.lines ? state.doc.line(line.number + 1).text : undefined
  const sameQuote = next !== undefined && sameQuotePrefix(quotePrefix(next), prefix)
  const emptyBelow = sameQuote && isBlankQuoteLine(next)

  const base = above ? `${prefix.trimEnd()}\n${prefix}` : prefix
  let after = ""
  if (visual && next !== undefined && !emptyBelow && (sameQuote || above)) after = `\n${prefix}`
  else if (prefix && above && (next === undefined || !visual))
    after = `\n${prefix}${next === undefined ? "\n" : ""}`

  dispatch(
    state.update({
      changes: {from: line.from, to: line.to, insert: base + after},
      selection: {anchor: line.from + base.length},
      scrollIntoView: true,
      userEvent: "input",
    }),
  )
  return true
}
