import type {ChangeSpec, EditorState, Line} from "@codemirror/state"
import {
  continuedPrefix,
  deletionGapOf,
  isBlankQuoteLine,
  quotePrefix,
  readItemLine,
  sameQuotePrefix,
} from "../../syntax"
import {insertStructure} from "../insert"
import type {CommandTarget} from "../target"

/** What an item without text holds below goes out with it: as indented as it is, it could become code. */
function outdentRest(state: EditorState, line: Line): ChangeSpec[] {
  const item = readItemLine(line.text)
  // In an item without a box nothing can follow a missing text, unless that has just been deleted.
  if (!item || !(item.box || deletionGapOf(state))) return []
  const changes: ChangeSpec[] = []
  const indent = continuedPrefix(`${item.lead}${item.marker} `)
  for (let number = line.number + 1; number <= state.doc.lines; number++) {
    const {from, text} = state.doc.line(number)
    if (isBlankQuoteLine(text)) continue
    if (!text.startsWith(indent)) break
    changes.push({from: from + item.lead.length, to: from + indent.length})
  }
  return changes
}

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
    further: outdentRest(state, line),
  })
}
