/*
 * Keeps CSS classes and attributes on table cells in step with the editor's table context, on each
 * "qz-ai-table-context" event until the signal aborts. A run strips old marks first, so one that
 * returns early leaves none.
 */
import {tableExtension} from "./table-view"

/** Marks the cells that the assistant works on. */
export const contextCells = tableExtension.of(table => {
  const {dom, view, editor, signal} = table
  const mark = () => {
    for (const cell of dom.querySelectorAll(".qz-ai-context-cell")) {
      cell.classList.remove("qz-ai-context-cell")
      for (const name of ["data-qz-ai-start", "data-qz-ai-end"]) cell.removeAttribute(name)
    }
    const context = editor.tableContext
    if (!context || !dom.isConnected || context.from !== table.range.from) return
    // A row or column outside the grid yields no cell, so a stale context marks fewer cells.
    const cells = context.cells.flatMap(({row, column}) => table.model.grid.rows[row]?.cells[column] ?? [])
    for (const cell of cells) cell.classList.add("qz-ai-context-cell")
    cells[0]?.setAttribute("data-qz-ai-start", "")
    cells.at(-1)?.setAttribute("data-qz-ai-end", "")
  }
  view.dom.addEventListener("qz-ai-table-context", mark, {signal})
  // The table isn't in the page yet.
  queueMicrotask(mark)
})
