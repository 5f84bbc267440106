import {foldService, language, StreamLanguage} from "@codemirror/language"
import {countColumn, type EditorState} from "@codemirror/state"

/** Lines that one fold may hide: each visible line is asked after each change. */
const MAX_LINES = 5000

/** How far a line is indented; nothing for a blank one. */
function indentationWidth(line: string, {tabSize}: EditorState): number | undefined {
  const first = line.search(/\S/)
  return first < 0 ? undefined : countColumn(line, tabSize, first)
}

/** Folds what is indented deeper than the line above it, where no grammar says what belongs together. */
export const foldByIndentation = foldService.of((state, from, to) => {
  const grammar = state.facet(language)
  if (grammar && !(grammar instanceof StreamLanguage)) return null
  const {doc} = state
  const head = doc.lineAt(from)
  const width = indentationWidth(head.text, state)
  if (width === undefined || head.number === doc.lines) return null
  let end = to
  let at = to
  const last = Math.min(doc.lines, head.number + MAX_LINES)
  for (const line of doc.iterLines(head.number + 1, last + 1)) {
    at += 1 + line.length
    const inner = indentationWidth(line, state)
    if (inner === undefined) continue
    if (inner <= width) break
    end = at
  }
  return end > to ? {from: to, to: end} : null
})
