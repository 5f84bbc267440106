/*
 * Decides which drags the editor takes and passes their content on to be inserted. The same test
 * of options and transfer types serves the DOM handlers here and the callbacks for the line below
 * the last block, so both accept the same drags.
 */
import {EditorView} from "@codemirror/view"
import type {EditorWith, FileTarget} from "../../context"
import {dropPosition, type TailFiles, tailHitTest} from "../../visual"
import {dropFiles} from "./files"
import {pasteStored} from "./paste"

/** Whether the application takes the files that a drag brings. */
export function acceptsFiles({options}: EditorWith<"options">, {types}: DataTransfer): boolean {
  const {onInsertImage, onInsertFileLinks, fileDropMimeTypes = []} = options
  // Real files need either callback; other drags need onInsertFileLinks and a listed type. With no
  // types listed, some() yields false and they are refused.
  return types.includes("Files")
    ? Boolean(onInsertImage || onInsertFileLinks)
    : onInsertFileLinks !== undefined && fileDropMimeTypes.some(type => types.includes(type))
}

/** What the line below the last block does with files. */
export const tailFiles = (editor: FileTarget): TailFiles => ({
  accepts: transfer => acceptsFiles(editor, transfer),
  drop: (transfer, position, prefix) => dropFiles(editor, transfer, {position, prefix}),
  paste: (data, position, prefix) => pasteStored(editor, data, {position, prefix}),
})

export const fileDrops = (editor: FileTarget) =>
  EditorView.domEventHandlers({
    dragover(event) {
      const {dataTransfer} = event
      if (!dataTransfer || editor.isReadOnly() || !acceptsFiles(editor, dataTransfer)) return false
      // Without this the browser would not fire a drop here.
      event.preventDefault()
      dataTransfer.dropEffect = "copy"
      return true
    },
    drop(event, view) {
      const {dataTransfer} = event
      if (!dataTransfer || editor.isReadOnly() || !acceptsFiles(editor, dataTransfer)) return false
      event.preventDefault()
      // Only the visual mode has this target, which takes precedence over the position in the
      // text.
      const end = editor.mode === "visual" ? tailHitTest(view, event) : undefined
      const position = dropPosition(view, event)
      dropFiles(editor, dataTransfer, end ?? position)
      if (!end) view.dispatch({selection: {anchor: position}, userEvent: "select.pointer"})
      view.focus()
      return true
    },
  })
