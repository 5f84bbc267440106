import type {EditorState} from "@codemirror/state"
import {type CodeContext, codeBodyDocument} from "../../syntax"
import {normalizeLanguageAlias} from "../../syntax/languages"
import {fenceFor} from "./source"

/** The change that gives a block of code or math another language; nothing when it can't have that one. */
export function changeCodeLanguage(
  state: EditorState,
  context: CodeContext,
  value: string,
): {from: number; to: number; insert: string} | undefined {
  const language = normalizeLanguageAlias(value)
  const {node, prefix} = context
  if (language === undefined || state.readOnly || !context.fenced) return
  if (!context.math) {
    const from = node.firstChild!.to
    return {from, to: state.doc.lineAt(from).to, insert: language}
  }
  const body = codeBodyDocument(state, context).doc.toString()
  const fence = fenceFor(body)
  const insert = [`${fence}${language}`, ...body.split("\n"), fence].join(`\n${prefix}`)
  return {from: node.from, to: node.to, insert}
}
