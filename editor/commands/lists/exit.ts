import {isBlankQuoteLine, quotePrefix, sameQuotePrefix} from "../../syntax"
import {insertStructure} from "../insert"
import type {CommandTarget} from "../target"

/** Turns the empty item on the caret's line into an empty paragraph that belongs to no item. */
export function exitListItem(target: CommandTarget, visual = true): true {
  const {state} = target
  const line = state.doc.lineAt(state.selection.main.head)
  const prefix = quotePrefix(line.text)
  const above = line.number > 1 && !isBlankQuoteLine(state.doc.line(line.number - 1).text)
  const next = line.number < state.doc.lines ? state.doc.line(line.number + 1).text : ""
  const textBelow = !isBlankQuoteLine(next)

  const base = above ? `${prefix.trimEnd()}\n${prefix}` : prefix
  const needsGap = visual
    ? textBelow && (above || sameQuotePrefix(quotePrefix(next), prefix))
    : above && prefix !== ""
  const after = needsGap ? `\n${prefix}` : ""

  return insertStructure(target, {
    from: line.from,
    to: line.to,
    insert: base + after,
    caret: line.from + base.length,
  })
}
