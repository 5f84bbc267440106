// Fitting pasted blocks into the quote or list where they land.
import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState} from "@codemirror/state"
import {containerPrefixLength} from "../../syntax"
import {continuationPrefix} from "../lists/items"

export interface FittedText {
  /** Where it begins: at the selection, or in front of the mark of a heading that is still empty. */
  from: number
  text: string
  /** Where in the text the caret goes: behind what was pasted, in code before the closing fence. */
  caret: number
}

/** Text whose further lines begin like those around the selection; behind the last one the old text goes on. */
export function withLineStarts(state: EditorState, text: string): string {
  const prefix = continuationPrefix(state, state.selection.main.from)
  const [first, ...further] = text.split("\n")
  const last = further.length - 1
  const starts = further.map((line, index) => (line || index === last ? prefix + line : prefix.trimEnd()))
  return [first, ...starts].join("\n")
}

/** Whether a text comes from a list or quote like the one at the selection: its lines bring their beginnings along. */
export function hasLineStarts(state: EditorState, text: string) {
  const prefix = continuationPrefix(state, state.selection.main.from)
  const further = text
    .split("\n")
    .slice(1)
    .filter(line => line.trim())
  return further.every(line => line.startsWith(prefix) || containerPrefixLength(line) > 0)
}

/**
 * Pasted Markdown as it has to stand at the selection: its lines begin like those around them, and headings,
 * lists, tables and code get lines of their own.
 */
export function fitIntoPlace(state: EditorState, pasted: string): FittedText {
  const {from: caretFrom, to} = state.selection.main
  const start = state.doc.lineAt(caretFrom)
  const end = state.doc.lineAt(to)
  const {firstChild: first, lastChild: last} = markdownLanguage.parser.parse(pasted).topNode
  const textStart = start.from + containerPrefixLength(start.text)
  const isEmptyHeading = /^#{1,6}[ \t]*$/.test(state.sliceDoc(textStart, start.to))
  const from = isEmptyHeading && first?.name !== "Paragraph" ? textStart : caretFrom
  const hasTextBefore = from > textStart
  const hasTextAfter = state.sliceDoc(to, end.to).trim() !== ""
  const before = hasTextBefore && first?.name !== "Paragraph" ? "\n\n" : ""
  let after = hasTextAfter && last?.name !== "Paragraph" ? "\n\n" : ""
  // A table would take the next line for one of its rows.
  const next = end.number < state.doc.lines ? state.doc.line(end.number + 1).text : ""
  if (!after && last?.name === "Table" && next.trim()) after = "\n"

  const caret = last?.name === "FencedCode" ? pasted.lastIndexOf("\n") : pasted.length
  return {
    from,
    text: withLineStarts(state, before + pasted + after),
    caret: withLineStarts(state, before + pasted.slice(0, caret)).length,
  }
}
