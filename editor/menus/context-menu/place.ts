import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {type CodeContext, codeContextAt} from "../../syntax"
import {focusedTable, type TableView} from "../../visual"
import {isSelectionInCode} from "../page-selection"

/** The table that has the keyboard, with the cell that its actions are for. */
function tableInUse(view: EditorView): TableView | undefined {
  const table = focusedTable(view)
  const {active} = table?.selection ?? {}
  return active && table!.model.grid.cells.includes(active) ? table : undefined
}

/** What a context menu was opened on. */
export interface MenuPlace {
  editor: EditorContext
  target: Element
  x: number
  y: number
  /** The code that the caret stands in. */
  code?: CodeContext
  /** Where no text is formatted. */
  isInCode: boolean
  hasSelection: boolean
  cell?: HTMLTableCellElement
  table?: TableView
  /** Whether the document is still the one that the menu was opened on. */
  isValid(): boolean
}

/** Readies what the pointer is on for the menu. */
export function openPlace(editor: EditorContext, {target, clientX: x, clientY: y}: MouseEvent): MenuPlace {
  const {view, documentId} = editor
  const page = view.dom.ownerDocument
  const element = target as Element
  const cell = element.closest<HTMLTableCellElement>("[data-qz-table] :is(td, th)") ?? undefined
  if (cell) cell.dispatchEvent(new CustomEvent("qz-table-context", {bubbles: true, detail: {cell}}))
  else if (!view.dom.contains(page.activeElement)) view.focus()
  const {state} = view
  const {main} = state.selection
  const code = cell ? undefined : codeContextAt(state)
  const selection = page.getSelection()
  return {
    editor,
    target: element,
    x,
    y,
    code,
    isInCode: cell
      ? isSelectionInCode(page)
      : code !== undefined && (!code.inline || (main.from >= code.from && main.to <= code.to)),
    hasSelection:
      !main.empty || (selection?.isCollapsed === false && view.dom.contains(selection.anchorNode)),
    cell,
    table: cell && tableInUse(view),
    isValid: () =>
      !editor.destroyed &&
      editor.documentId === documentId &&
      view.state.doc === state.doc &&
      view.dom.isConnected,
  }
}
