import type {EditorState} from "@codemirror/state"
import {fenceLanguage, isMathLanguage} from "../../markdown"
import {type CodeContext, closingFence, codeBodyDocument} from "../../syntax"

/** A fence that no run of backticks in a text can close. */
export const fenceFor = (text: string) =>
  "`".repeat(Math.max(3, ...(text.match(/`+/g) ?? []).map(run => run.length + 1)))

/** A code block as it would stand outside its quote or list; a formula always as a "$$" block. */
export function codeBlockSource(state: EditorState, context: CodeContext): string {
  const {node, from, to, language, math} = context
  const closing = closingFence(node)
  if (!context.fenced || !closing) return state.sliceDoc(node.from, node.to)
  const body = codeBodyDocument(state, context).doc.toString()
  if (math || isMathLanguage(fenceLanguage(language))) {
    const opening = state.doc.lineAt(node.from).number
    const hasBody = from < to || state.doc.lineAt(closing.from).number > opening + 1
    return hasBody ? `$$\n${body}\n$$` : "$$\n$$"
  }
  const firstLine = state.sliceDoc(node.from, state.doc.lineAt(node.from).to)
  return `${firstLine}\n${body}\n${state.sliceDoc(closing.from, node.to)}`
}
