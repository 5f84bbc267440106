// Fitting pasted blocks into the quote or list where they land.
import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState} from "@codemirror/state"
import {containerPrefixLength} from "../../syntax"
import {continuationPrefix} from "../lists/items"

export interface FittedText {
  text: string
  /** Where in the text the caret goes: behind what was pasted, in code before the closing fence. */
  caret: number
}

/**
 * Pasted Markdown as it has to stand at the selection: its lines begin like those around them, and headings,
 * lists, tables and code get lines of their own.
 */
export function fitIntoPlace(state: EditorState, pasted: string): FittedText {
  const {from, to} = state.selection.main
  const start = state.doc.lineAt(from)
  const end = state.doc.lineAt(to)
  const {firstChild: first, lastChild: last} = markdownLanguage.parser.parse(pasted).topNode
  const hasTextBefore = from > start.from + containerPrefixLength(start.text)
  const hasTextAfter = state.sliceDoc(to, end.to).trim() !== ""
  const before = hasTextBefore && first?.name !== "Paragraph" ? "\n\n" : ""
  let after = hasTextAfter && last?.name !== "Paragraph" ? "\n\n" : ""
  // A table would take the next line for one of its rows.
  const next = end.number < state.doc.lines ? state.doc.line(end.number + 1).text : ""
  if (!after && last?.name === "Table" && next.trim()) after = "\n"

  const prefix = continuationPrefix(state, from)
  const withPrefix = (text: string) =>
    text.replace(
      /\n(.?)/g,
      (_match, character: string) => `\n${character ? prefix + character : prefix.trimEnd()}`,
    )
  const caret = last?.name === "FencedCode" ? pasted.lastIndexOf("\n") : pasted.length
  return {
    text: withPrefix(before + pasted + after),
    caret: withPrefix(before + pasted.slice(0, caret)).length,
  }
}
