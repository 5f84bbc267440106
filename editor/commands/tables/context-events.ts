// How menus outside of a table reach into it.
import type {TableCell} from "../../markdown/tables"
import {HtmlInput, MarkdownInput, type TableView} from "../../visual"
import {runTableAction, type TableAction} from "./actions"
import {type CellPaste, pasteIntoTable, selectedSource} from "./clipboard"
import {runCellCommand} from "./format"
import {toggleInlineElement} from "./inline-element"

/** The detail of a "qz-table-context" event. */
export interface TableContext {
  cell?: TableCell
  action?: TableAction
  /** Markup to put around what is selected in the cell. */
  open?: string
  /**
   * Falls back to `open`, so "**" alone is put on both sides.
   */
  close?: string
  paste?: CellPaste
  /** Gets the source of what is selected. */
  clipboard?: {text?: string}
  /** The id of a formatting command; `handled` tells whether it was run. */
  shortcut?: string
  handled?: boolean
}

function wrapSelection(table: TableView, open: string, close: string) {
  const input = table.open?.input
  if (input instanceof MarkdownInput) {
    const {view} = input
    const {from, to} = view.state.selection.main
    // Both insertions count in the old text, the selection in the new one: with "**" around 3 to
    // 7, the selection becomes 5 to 9 and still covers the same words.
    view.dispatch({
      changes: [
        {from, insert: open},
        {from: to, insert: close},
      ],
      selection: {anchor: from + open.length, head: to + open.length},
      userEvent: "input.format",
    })
  } else if (input instanceof HtmlInput) {
    const template = document.createElement("template")
    const {parser} = table.editor
    const selected = input.dom.ownerDocument.getSelection()?.toString() ?? ""
    // The parser shows which element the markup stands for. "x" is only filler to give it content,
    // as just the element's name and attributes are used. A formula is rendered from the selected
    // text itself and inserted whole.
    template.innerHTML = parser.inline(`${open}${open === "$" ? selected : "x"}${close}`)
    const element = template.content.firstElementChild as HTMLElement | null
    if (!element) return
    if (open === "$") {
      // Keeps the formula's source with its dollar signs on the element, beside what was rendered
      // from it.
      element.dataset.qzMathSource = `$${selected}$`
      input.dom.ownerDocument.execCommand("insertHTML", false, element.outerHTML)
    } else {
      const attributes = Object.fromEntries(Array.from(element.attributes, ({name, value}) => [name, value]))
      toggleInlineElement(input.dom, element.localName, element.attributes.length ? attributes : undefined)
    }
  }
  input?.focus()
}

export function onTableContext(table: TableView, detail: TableContext) {
  const {cell, action, open, close = open, paste, clipboard, shortcut} = detail
  const {selection} = table
  // Answered before the read-only check, as it changes nothing. Without a range of cells, `text`
  // stays as it was.
  if (clipboard) {
    if (selection.isRange) clipboard.text = selectedSource(table)
  } else if (shortcut !== undefined) detail.handled = runCellCommand(table, shortcut)
  else if (cell && !table.isReadOnly) {
    // Within a marked range only the active cell changes, so that the range is still there for an
    // action such as merging. A cell that is already open isn't opened again.
    if (selection.isRange && selection.cells.has(cell)) selection.active = cell
    else if (table.open?.cell !== cell) table.openCell(cell, {edge: "end"})
    if (paste) pasteIntoTable(table, paste)
    else if (action) void runTableAction(table, action)
    else if (open !== undefined) wrapSelection(table, open, close!)
  }
}
