// How tables and pictures tell the rest of the editor where their source stands. Entries go with their elements.
import type {EditorView} from "@codemirror/view"
import type {TextRange} from "../syntax"

/** Where the source of a widget stands now. */
export const widgetRangeRegistry = new WeakMap<Element, () => TextRange>()

/** Answers the function that removes the entry again. */
export function registerWidgetRange(element: Element, range: () => TextRange): () => void {
  widgetRangeRegistry.set(element, range)
  return () => {
    if (widgetRangeRegistry.get(element) === range) widgetRangeRegistry.delete(element)
  }
}

// A table widget makes an entry in each of these for its element, the one marked `data-qz-table`.

/** Where a table's cells show a range of the document. */
export const tableDomRangeRegistry = new WeakMap<Element, (from: number, to: number) => Range[]>()

/** Opens the cell that holds a position, with the caret there. Answers false when none does. */
export const tableCaretRegistry = new WeakMap<Element, (position: number) => boolean>()

type CellPosition = (cell: Element, node: Node, offset: number) => number | undefined

/** The document position of a point within a cell. */
export const tablePositionRegistry = new WeakMap<Element, CellPosition>()

/** The tables of an editor's own text, without those that cards show. */
export const tablesIn = ({contentDOM}: EditorView) =>
  [...contentDOM.querySelectorAll("[data-qz-table]")].filter(
    table => table.closest(".cm-content") === contentDOM,
  )

/** Where a range of the document shows in the cells of tables that it covers only in part. */
export const tableSelectionRanges = (view: EditorView, from: number, to: number): Range[] =>
  tablesIn(view).flatMap(table => {
    const whole = widgetRangeRegistry.get(table)?.()
    const isPart = whole && from < whole.to && to > whole.from && (from > whole.from || to < whole.to)
    return isPart ? (tableDomRangeRegistry.get(table)?.(from, to) ?? []) : []
  })

/** Puts the caret into the table cell that holds a position. Answers false when none does. */
export const placeCaretInTable = (view: EditorView, position: number): boolean =>
  tablesIn(view).some(table => tableCaretRegistry.get(table)?.(position))

/** The document position of a point within a table's cell. */
export const tablePositionFromDom: CellPosition = (cell, node, offset) => {
  const table = cell.closest("[data-qz-table]")
  return table ? tablePositionRegistry.get(table)?.(cell, node, offset) : undefined
}
