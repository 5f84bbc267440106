/*
 * Shows a single handle at the right border of the cell that the pointer is near, and resizes that
 * cell's last column while the handle is dragged. Moving over the table body chooses the cell and
 * places the handle; pressing the handle starts a drag that changes the model directly. The table
 * is written once, when the drag ends.
 */
import type {TableCell} from "../../markdown/tables"
import {editorTexts} from "../../texts"
import type {TableView} from "../../visual"

/** How near to a column's border the pointer has to be, in pixels. */
const reach = 4

/** Lets the columns of an HTML table be dragged wider and narrower at their right borders. */
export function bindColumnResize(table: TableView) {
  const {body, signal, editor} = table
  if (table.isReadOnly) return
  const handle = document.createElement("div")
  handle.className = "qz-column-resize"
  handle.title = editorTexts(editor.preferences.locale).table.resizeColumn
  let cell: TableCell | undefined

  const place = () => {
    if (!cell) return
    const frame = body.getBoundingClientRect()
    const {top, height} = table.model.table.getBoundingClientRect()
    handle.style.left = `${cell.getBoundingClientRect().right - frame.left + body.scrollLeft}px`
    handle.style.top = `${top - frame.top}px`
    handle.style.height = `${height}px`
    if (handle.parentNode !== body) body.append(handle)
  }

  body.addEventListener(
    "pointermove",
    event => {
      // With a button held the handle keeps its cell, so a drag can't jump to another column.
      if (!table.model.html || event.buttons) return
      const cells = table.model.grid.cells.filter(each => {
        const {right, top, bottom} = each.getBoundingClientRect()
        return event.clientY >= top && event.clientY < bottom && Math.abs(event.clientX - right) <= reach
      })
      cell = cells[0]
      if (cell) place()
      else handle.remove()
    },
    {signal},
  )

  handle.addEventListener("pointerdown", event => {
    if (event.button !== 0 || !cell) return
    event.preventDefault()
    event.stopPropagation()
    const resized = cell
    const {grid} = table.model
    // A cell at column 1 that spans 2 columns resizes column 2, the one that its right border
    // belongs to.
    const column = grid.positionOf(resized).column + resized.colSpan - 1
    // Holds width minus pointer position: 120 wide, pressed at 500, gives -380, so the pointer at
    // 530 makes it 150.
    const start = resized.getBoundingClientRect().width - event.clientX
    const resize = ({clientX}: PointerEvent) => {
      table.model.resize(column, start + clientX)
      place()
    }
    // Capture keeps the moves coming when the pointer leaves the narrow handle, and its loss ends
    // the drag, whether by release or cancellation.
    handle.setPointerCapture(event.pointerId)
    handle.addEventListener("pointermove", resize)
    handle.addEventListener(
      "lostpointercapture",
      () => {
        handle.removeEventListener("pointermove", resize)
        table.write()
      },
      {once: true},
    )
  })
  handle.addEventListener("click", event => event.stopPropagation())
}
