/*
 * Turns two typed paragraphs into a pipe table with one transaction. The text of the caret's line
 * is tested first, then the option, then the syntax tree, and any failure returns false before
 * something is dispatched.
 */
import {isolateHistory} from "@codemirror/commands"
import {isCommandEnabled} from "../../markdown"
import {splitPipeRow} from "../../markdown/tables"
import {enclosing, syntaxOptionsFacet} from "../../syntax"
import type {CommandTarget} from "../target"

const delimiter = /^:?-+:?$/

/**
 * Makes a table of a row with bars and a row of dashes below it, each typed as a paragraph, and goes on in the first
 * cell below its head.
 */
export function finishTypedTable({state, dispatch}: CommandTarget): boolean {
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  // No bar, or a caret before the line's end, gives an empty list. The length has to be tested
  // below, as every() is true for an empty list.
  const delimiters = head === line.to && line.text.includes("|") ? splitPipeRow(line.text) : []
  if (!delimiters.length || !delimiters.every(cell => delimiter.test(cell))) return false
  if (!isCommandEnabled(state.facet(syntaxOptionsFacet), "block.table")) return false

  const paragraph = enclosing(state, head, -1, "Paragraph")
  const above = paragraph?.prevSibling
  if (paragraph?.parent?.name !== "Document" || above?.name !== "Paragraph") return false
  const titles = state.sliceDoc(above.from, above.to)
  const isHead = titles.includes("|") && !titles.includes("\n")
  const isAlone = paragraph.to === line.to && state.doc.lineAt(paragraph.from).from === line.from
  if (!isHead || !isAlone || splitPipeRow(titles).length !== delimiters.length) return false

  // For "|-|-|" this is 9 characters long, which puts the caret behind the first bar and blank of
  // the new row "|  |  |".
  const start = `\n${line.text}\n| `
  dispatch(
    state.update({
      changes: {from: above.to, to: line.to, insert: `${start}${" | ".repeat(delimiters.length - 1)} |`},
      selection: {anchor: above.to + start.length},
      annotations: isolateHistory.of("full"),
      scrollIntoView: true,
      userEvent: "input.format",
    }),
  )
  return true
}
