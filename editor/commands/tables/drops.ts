import type {TableView} from "../../visual"
import {acceptsFiles} from "../clipboard/drops"
import {readDropped} from "../clipboard/files"
import {pasteLater} from "./clipboard"
import {cellOf} from "./pointer"

/** Takes files that are dragged over a cell, and puts them where they are dropped. */
export function onFileDrag(table: TableView, event: DragEvent) {
  const {editor, isReadOnly} = table
  const {dataTransfer, clientX: x, clientY: y} = event
  const cell = cellOf(table, event)
  if (!cell || !dataTransfer || isReadOnly || !acceptsFiles(editor, dataTransfer)) return
  event.preventDefault()
  event.stopPropagation()
  dataTransfer.dropEffect = "copy"
  if (event.type !== "drop") return
  table.openCell(cell, {anchor: {x, y}, head: {x, y}})
  // Asked for at once: the data is gone when the event is over.
  const markdown = readDropped(editor.options, dataTransfer)
  void editor.runHostTask(() => pasteLater(table, () => markdown))
}
