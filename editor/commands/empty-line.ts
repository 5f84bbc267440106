import type {EditorState} from "@codemirror/state"
import {blankRunAt, isBlankQuoteLine, quotePrefix} from "../syntax"

/** Blank lines to put before and behind a line, "" where none is missing. */
interface Gaps {
  above: string
  below: string
}

/** What a line begins with up to a position, and where, once there is more above it. */
export function lineStartBelow({doc}: EditorState, position: number, above: string) {
  const {from} = doc.lineAt(position)
  return {from, text: above + doc.sliceString(from, position)}
}

/**
 * What a blank line that doesn't show lacks to be an empty paragraph. Without blank lines around it, it belongs to what
 * stands there, and so would the text that is typed on it.
 */
export function missingGaps(state: EditorState, position: number): Gaps | undefined {
  const {doc} = state
  const line = doc.lineAt(position)
  const run = blankRunAt(state, line.number)
  if (!run || run.keep || run.inList) return
  const isText = (number: number) =>
    number >= 1 && number <= doc.lines && !isBlankQuoteLine(doc.line(number).text)
  const blank = quotePrefix(line.text).trimEnd()
  const above = isText(line.number - 1) ? `${blank}\n` : ""
  const below = isText(line.number + 1) ? `\n${blank}` : ""
  return {above, below}
}
