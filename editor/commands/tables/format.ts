/*
 * Runs formatting commands, chosen by id, on the open cell of a table. Ids of blocks put a
 * template below the table and move the caret there. Inline formats go to the editor's own
 * commands in a Markdown cell, paragraph by paragraph, and toggle an element in an HTML cell.
 */
import type {ChangeSet, StateCommand} from "@codemirror/state"
import {codeContextAt} from "../../syntax"
import {HtmlInput, MarkdownInput, type TableView} from "../../visual"
import {createFormatCommand} from "../format"
import {tableTemplate} from "../format/templates"
import {breakBehind} from "../paragraph-gaps"
import {toggleInlineElement} from "./inline-element"

const elements: Readonly<Record<string, string>> = {
  "inline.bold": "strong",
  "inline.italic": "em",
  "inline.underline": "u",
  "inline.strike": "s",
  "inline.highlight": "mark",
  "inline.code": "code",
  "inline.sub": "sub",
  "inline.sup": "sup",
}

/**
 * `caret` counts from the start of `text`: 3 is the empty line between the dollar signs, 8 the one
 * after "```text" and its break.
 */
const blocks: Readonly<Record<string, {text: string; caret: number}>> = {
  "block.table": {text: tableTemplate, caret: 2},
  "block.math": {text: "$$\n\n$$", caret: 3},
  "block.code": {text: "```text\n\n```", caret: 8},
}

/** Blocks don't fit into a cell: they come below the table. */
function insertBelow(table: TableView, {text, caret}: {text: string; caret: number}) {
  const {view} = table
  table.closeCell()
  // Read after closing the cell, so that the range is the one the table has then. With an end at
  // 40, a formula's caret lands at 40 + 2 + 3 = 45.
  const {to} = table.range
  view.dispatch({
    changes: {from: to, insert: `\n\n${text}${breakBehind(view.state, to, "")}`},
    selection: {anchor: to + 2 + caret},
    scrollIntoView: true,
    userEvent: "input.format",
  })
  view.focus()
}

/** Formats don't reach from one paragraph to the next: each gets its own. */
function formatParagraphs({view, selectedParagraphs}: MarkdownInput, command: StateCommand): boolean {
  if (selectedParagraphs.length === 1) return command(view)
  const {state} = view
  const changes: ChangeSet[] = []
  for (const {from, to} of selectedParagraphs) {
    // Each paragraph is selected in a state derived from the same original, so all change sets
    // start from one document and can be dispatched together.
    const paragraph = state.update({selection: {anchor: from, head: to}, filter: false}).state
    if (from < to) command({state: paragraph, dispatch: transaction => changes.push(transaction.changes)})
  }
  view.dispatch({changes, userEvent: "input.format"})
  return true
}

/** Runs a formatting command on the open cell of a table. */
export function runCellCommand(table: TableView, id: string): boolean {
  const input = table.open?.input
  if (!input || table.isReadOnly) return false
  const block = blocks[id]
  if (block) insertBelow(table, block)
  // Block ids without a template count as handled too, but change nothing.
  if (id.startsWith("block.")) return true
  // Within code the command counts as run, and the text is left as it is.
  if (input instanceof MarkdownInput)
    return codeContextAt(input.view.state) !== undefined || formatParagraphs(input, createFormatCommand(id))
  const element = elements[id]
  return element !== undefined && input instanceof HtmlInput && toggleInlineElement(input.dom, element)
}
