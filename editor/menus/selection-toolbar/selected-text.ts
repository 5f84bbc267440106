import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {codeContextAt} from "../../syntax"
import {isSelectionInCode} from "../page-selection"
import type {StyledPlace} from "../styles"

/** Selected text that can be formatted, and where it shows. */
export interface SelectedText extends StyledPlace {
  rect: {left: number; right: number; top: number; bottom: number}
}

/** Where the selected text of a table's cell shows. */
function rectInCell(cell: HTMLTableCellElement) {
  const page = cell.ownerDocument
  const selection = page.getSelection()
  if (!selection || selection.isCollapsed || !selection.toString().trim() || isSelectionInCode(page)) return
  const {anchorNode, focusNode} = selection
  if (cell.contains(anchorNode) && cell.contains(focusNode))
    return selection.getRangeAt(0).getBoundingClientRect()
}

/** Where the selected text of the document shows. */
function rectInText(view: EditorView) {
  const {state} = view
  const {main} = state.selection
  if (!view.hasFocus || main.empty || !state.sliceDoc(main.from, main.to).trim()) return
  const code = codeContextAt(state)
  const start = view.coordsAtPos(main.from, 1)
  const end = view.coordsAtPos(main.to, -1)
  if ((code && !code.inline) || !start || !end) return
  return {
    left: Math.min(start.left, end.left),
    right: Math.max(start.right, end.right),
    top: Math.min(start.top, end.top),
    bottom: Math.max(start.bottom, end.bottom),
  }
}

/** The selected text of an editor, if it can be formatted now. */
export function selectedText(editor: EditorContext, view: EditorView): SelectedText | undefined {
  const {documentId} = editor
  const {state, dom} = view
  const {activeElement, defaultView} = dom.ownerDocument
  // A selection that came back with the window was made another day.
  const isOld = !defaultView!.navigator.userActivation.hasBeenActive
  if (isOld || editor.isReadOnly() || editor.composing || view.composing) return
  if (dom.closest("[data-qz-search-active=true]")) return
  const isSame = () => !editor.destroyed && editor.documentId === documentId && view.state.doc === state.doc
  const cell = activeElement?.closest<HTMLTableCellElement>("[data-qz-table] :is(td, th)")
  if (cell && dom.contains(cell)) {
    const rect = rectInCell(cell)
    return rect && {editor, cell, rect, isValid: () => isSame() && cell.isConnected}
  }
  const rect = rectInText(view)
  return rect && {editor, rect, isValid: () => isSame() && view.state.selection.eq(state.selection)}
}
