// Indentation in columns, as Markdown counts it: a tab reaches to the next multiple of four.
import {countColumn, type EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {containerPrefixLength, continuedPrefix, quotePrefix} from "../../syntax"
import {markerGroupOf} from "./items"

const tabSize = 4

/** Length of a line's quote markers, also where list markers stand between them. */
const quoteLength = (line: string, depth: number) =>
  quotePrefix(continuedPrefix(line.slice(0, containerPrefixLength(line))), depth).length

/** Columns from the end of a line's quote markers to an offset in the line. */
const columnAt = (line: string, offset: number, quoteDepth: number) =>
  countColumn(line, tabSize, offset) - countColumn(line, tabSize, quoteLength(line, quoteDepth))

/** The blanks behind a line's quote markers. */
export function indentationOf(line: string, quoteDepth: number) {
  const from = quotePrefix(line, quoteDepth).length
  const to = from + /^[ \t]*/.exec(line.slice(from))![0].length
  return {from, to, columns: columnAt(line, to, quoteDepth)}
}

export const indentation = (columns: number, withTabs: boolean) =>
  withTabs ? "\t".repeat(columns / tabSize) + " ".repeat(columns % tabSize) : " ".repeat(columns)

/** The column of a list item's marker. */
export function markerColumn(state: EditorState, item: SyntaxNode, quoteDepth: number) {
  const {from, text} = state.doc.lineAt(item.from)
  return columnAt(text, item.from - from, quoteDepth)
}

/** The column from which lines belong to a list item. */
export function contentColumn(state: EditorState, item: SyntaxNode, quoteDepth: number) {
  const {from, text} = state.doc.lineAt(item.from)
  const {marker = "", blanks = ""} = markerGroupOf(state, item) ?? {}
  const markerEnd = item.from - from + marker.length
  const column = columnAt(text, markerEnd, quoteDepth)
  const width = columnAt(text, markerEnd + blanks.length, quoteDepth) - column
  // More than four blanks are part of the text, except for the first.
  return column + (width > tabSize ? 1 : width)
}
