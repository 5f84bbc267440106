/*
 * Turns a point of the window into a position in a table cell's text, through the cell and the
 * caret place that the browser finds there.
 */
import type {EditorView} from "@codemirror/view"
import {tablePositionFromDom} from "../widget-registries"
import type {Point} from "./snapping"

/** The document position in a table's cell under a point of the window. */
export function tablePositionAtPoint(view: EditorView, {x, y}: Point): number | undefined {
  const page = view.dom.ownerDocument
  const cell = page.elementFromPoint(x, y)?.closest("[data-qz-table] :is(td, th)")
  if (!cell || !view.contentDOM.contains(cell)) return
  const caret = page.caretPositionFromPoint(x, y)
  if (caret && cell.contains(caret.offsetNode))
    return tablePositionFromDom(cell, caret.offsetNode, caret.offset)
  // Without a caret inside it, only a textless cell has a certain place: its start.
  return cell.textContent ? undefined : tablePositionFromDom(cell, cell, 0)
}
