// Fitting pasted blocks into the quote or list where they land.
import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState} from "@codemirror/state"
import {continuationPrefix} from "../lists/items"
import {containerPrefixLength} from "../shared"

/** The kinds of a text's first and last block. */
function edgeBlocks(text: string) {
  const {firstChild, lastChild} = markdownLanguage.parser.parse(text).topNode
  return {first: firstChild?.name, last: lastChild?.name}
}

/**
 * Pasted Markdown as it has to stand at the selection: its lines begin like those around them, and headings,
 * lists, tables and code get lines of their own.
 */
export function fitIntoPlace(state: EditorState, text: string): string {
  const {from, to} = state.selection.main
  const line = state.doc.lineAt(from)
  const prefix = continuationPrefix(state, from)
  const {first, last} = edgeBlocks(text)
  const hasTextBefore = from > line.from + containerPrefixLength(line.text)
  const hasTextAfter = state.sliceDoc(to, state.doc.lineAt(to).to).trim() !== ""
  const before = hasTextBefore && first !== "Paragraph" ? "\n\n" : ""
  let after = hasTextAfter && last !== "Paragraph" ? "\n\n" : ""
  // A table would take the next line for one of its rows.
  const end = state.doc.lineAt(to)
  const next = end.number < state.doc.lines ? state.doc.line(end.number + 1).text : ""
  if (!after && last === "Table" && next.trim()) after = "\n"
  return `${before}${text}${after}`
    .split("\n")
    .map((part, index) => (index === 0 ? part : part ? prefix + part : prefix.trimEnd()))
    .join("\n")
}
