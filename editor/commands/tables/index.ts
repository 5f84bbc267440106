/*
 * Connects a rendered table with the code that edits it. tableEditing hands the editor a keymap,
 * the cell editing and bindTable, which gets a table view and puts listeners on its element. Keys,
 * clipboard and drag events are caught in the capture phase, before they reach the focused cell.
 * Where a command takes a key or a paste, the event ends here; otherwise it goes on to the cell
 * and the browser. The listeners end with the table's signal.
 */
import type {Extension} from "@codemirror/state"
import {keyName} from "../../shortcuts"
import {isComposing} from "../../syntax"
import {cellExtension, runKey, type TableView, tableExtension, writesText} from "../../visual"
import {richHtmlOf} from "../clipboard/paste"
import {cellEditing} from "./cell-editing"
import {copyFromTable, pasteIntoTable} from "./clipboard"
import {bindColumnResize} from "./column-resize"
import {onTableContext, type TableContext} from "./context-events"
import {onFileDrag} from "./drops"
import {openActiveCell, tableKeymap, tableScope} from "./keymap"
import {bindPointer} from "./pointer"

export {reshapeTable, runTableAction, type TableAction} from "./actions"
export {runCellCommand} from "./format"
export {tableScope} from "./keymap"

const isInTools = ({target}: Event) => (target as Element).closest("[data-qz-editor-ui]") !== null

const composedKey = 229

/** Whether a key would take the caret out of the cell, where an input method still composes. */
const leavesCell = ({open}: TableView, {key}: KeyboardEvent) =>
  (key === "ArrowLeft" && open?.input.endsAt("left")) || (key === "ArrowRight" && open?.input.endsAt("right"))

function onKeyDown(table: TableView, event: KeyboardEvent) {
  const {view} = table
  if (isInTools(event)) return
  // Any one of these signs is enough. No table command runs then, and the input method gets the
  // key, except for an arrow at the cell's edge, whose default is prevented.
  if (event.isComposing || event.keyCode === composedKey || isComposing(view.state)) {
    if (leavesCell(table, event)) event.preventDefault()
    return
  }
  // Only a run of ArrowUp and ArrowDown keeps the column aimed at. After another key the next
  // vertical step measures the caret anew.
  if (!/^Arrow(?:Up|Down)$/.test(event.key)) table.goalX = undefined
  if (!runKey(view, event, tableScope)) {
    // The browser then puts the letter there, which may be a blank.
    if (writesText(event, /^.$/u)) openActiveCell(table)
    return
  }
  event.preventDefault()
  event.stopPropagation()
}

const asksForPlainText = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey) && event.shiftKey && keyName(event) === "v"

function onPaste(table: TableView, event: ClipboardEvent, asPlainText: boolean) {
  const {clipboardData} = event
  if (!clipboardData || isInTools(event)) return
  const files = [...clipboardData.files].filter(({type}) => type.startsWith("image/"))
  const plain = clipboardData.getData("text/plain")
  const rich = {html: richHtmlOf(clipboardData), plain, files}
  // A false answer leaves the event alone, so that the cell can still take the paste.
  if (!pasteIntoTable(table, asPlainText ? {html: "", plain, files: []} : rich)) return
  event.preventDefault()
  event.stopPropagation()
}

function bindTable(table: TableView) {
  const {dom, signal} = table
  const options = {capture: true, signal}
  // A paste event doesn't tell its keys. The keydown before it does, and each further keydown sets
  // this anew.
  let asPlainText = false
  dom.addEventListener(
    "keydown",
    event => {
      asPlainText = asksForPlainText(event)
      onKeyDown(table, event)
    },
    options,
  )
  dom.addEventListener("paste", event => onPaste(table, event, asPlainText), options)
  dom.addEventListener("copy", event => copyFromTable(table, event, false), options)
  dom.addEventListener("cut", event => copyFromTable(table, event, true), options)
  for (const type of ["dragover", "drop"] as const)
    dom.addEventListener(type, event => onFileDrag(table, event), options)
  dom.addEventListener(
    "qz-table-context",
    event => onTableContext(table, (event as CustomEvent<TableContext>).detail),
    {signal},
  )
  bindPointer(table)
  bindColumnResize(table)
}

/** What keys, clipboard and pointer do in tables. */
export const tableEditing: Extension = [
  tableKeymap,
  tableExtension.of(bindTable),
  cellExtension.of(cellEditing),
]
