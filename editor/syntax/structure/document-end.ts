import type {EditorState} from "@codemirror/state"
import {codeContextAt} from "../code-context"
import {isHardBreakTailLine} from "../text-blocks"
import {blankRunAt} from "./blank-runs"

/** The text that new text at the document's end needs before it, to be a block of its own. */
export function endSeparator({doc}: EditorState): string {
  const end = doc.sliceString(Math.max(0, doc.length - 2))
  return end === "\n\n" ? "" : end.endsWith("\n") ? "\n" : "\n\n"
}

/** The end of an empty paragraph that shows at the document's end. */
export function trailingGapPosition(state: EditorState): number | undefined {
  const {doc} = state
  const last = doc.line(doc.lines)
  if (last.text.trim()) return
  const run = blankRunAt(state, last.number)
  if (!run || run.inList) return
  if (run.keep) return last.to
  const above = last.number - 1
  if (above < run.first || !run.keepAt(above)) return
  const line = doc.line(above)
  return line.text.trim() ? undefined : line.to
}

const endsInLineBreak = /<br\s*\/?>$/i

/** Whether the document ends in a line in which the user can start a new paragraph. */
export function endsNatively(state: EditorState): boolean {
  const {doc} = state
  if (!doc.length) return true
  const last = doc.line(doc.lines)
  const inCode = codeContextAt(state, doc.length) !== undefined
  if (endsInLineBreak.test(last.text) && !inCode) return true
  if (last.text.trim() || inCode || (last.length && trailingGapPosition(state) === undefined)) return false
  if (isHardBreakTailLine(state, last.number)) return true
  const run = blankRunAt(state, last.number)
  if (!run || run.inList) return false
  // One blank line belongs to the block above where that block could go on below it.
  const above = run.first === run.last ? (run.before?.name ?? "") : ""
  return !/^(?:Blockquote|BulletList|OrderedList|Table)$/.test(above)
}
