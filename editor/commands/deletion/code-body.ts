import type {EditorState, Line} from "@codemirror/state"
import {type CodeContext, closingFence, codeContextAt, rawLineStart} from "../../syntax"
import {type CommandTarget, editableCaret} from "../target"
import {deleteText} from "./delete"

/**
 * What joins a line of code with the next one. A blank line may lack what the others begin with: the next one brings its
 * own.
 */
function betweenLines(state: EditorState, {node, prefix}: CodeContext, line: Line) {
  const next = state.doc.line(line.number + 1)
  const start = rawLineStart(state, node, next)
  return line.text.startsWith(prefix)
    ? {from: line.to, to: start}
    : {from: line.from, to: next.from, caret: line.from + start - next.from}
}

/** Backspace in a fenced block: never eats into what stands before the code, removes the block once it is empty. */
export function codeBodyBackspace(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  const {state} = target
  const code = caret === undefined ? undefined : codeContextAt(state, caret)
  if (caret === undefined || !code?.fenced) return false
  const {doc} = state
  const line = doc.lineAt(caret)
  const {prefix} = code

  if (prefix && caret <= code.to && line.text.startsWith(prefix)) {
    const textStart = line.from + prefix.length
    if (caret <= textStart && line.from > code.bodyFrom)
      return deleteText(target, -1, betweenLines(state, code, doc.line(line.number - 1)))
    if (caret > textStart && !state.sliceDoc(textStart, caret).trim())
      return deleteText(target, -1, {from: caret - 1, to: caret})
  }
  if (caret !== code.from) return false
  if (code.from === code.to) {
    const {from, to} = code.node
    target.dispatch(
      state.update({
        changes: {from, to},
        selection: {anchor: from},
        scrollIntoView: true,
        userEvent: "delete",
      }),
    )
  } else if (caret === line.to) deleteText(target, -1, {...betweenLines(state, code, line), alone: true})
  return true
}

/** Delete at the end of a line of code: takes the next line's quote markers along, and never the closing fence. */
export function codeBodyDelete(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  const {state} = target
  const code = caret === undefined ? undefined : codeContextAt(state, caret)
  if (caret === undefined || !code?.fenced || caret > code.to) return false
  if (caret === code.to) return closingFence(code.node) !== null
  const line = state.doc.lineAt(caret)
  return code.prefix !== "" && caret === line.to && deleteText(target, 1, betweenLines(state, code, line))
}
