// Reaching the editor that the user sees, without holding on to it.
import {EditorView} from "@codemirror/view"
import {isElement} from "../page-nodes"
import {focusVirtualTail} from "../visual"
import {editorRegistry, findVisibleRoot, firstVisibleRoot, type OutlineListener} from "./registry"

/** Hears the outlines of all editors that show documents. Answers the function that ends it. */
export function subscribeQzEditorOutline(listener: OutlineListener): () => void {
  editorRegistry.outlineListeners.add(listener)
  return () => editorRegistry.outlineListeners.delete(listener)
}

/** Moves the visible editor's caret to a position. */
export function jumpToQzEditorOutline(position: number) {
  const root = findVisibleRoot()
  if (root) editorRegistry.byRoot.get(root)?.jumpToPosition(position)
}

/** Puts the visible editor's caret behind the last block: into the empty line there, or else at the text's end. */
export function moveQzEditorCursorToEnd() {
  const root = firstVisibleRoot()
  const last = editorRegistry.lastFocused
  const isRendered = last && last.view.dom.getClientRects().length > 0
  const editor = isRendered ? last : ((root && editorRegistry.byRoot.get(root)) ?? last)
  const view = editor?.view ?? (isElement(root) ? EditorView.findFromDOM(root) : null)
  if (!view || focusVirtualTail(view)) return
  const {length} = view.state.doc
  if (editor) return editor.jumpToPosition(length)
  view.dispatch({selection: {anchor: length}, effects: EditorView.scrollIntoView(length, {y: "end"})})
  view.focus()
}
