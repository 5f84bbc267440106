import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {leaveBlockWidget} from "./across-blocks"
import {resetCaretSide} from "./caret"

/** Whether a key is pressed alone and means the key itself, not a step of an input method. */
const isPlainKey = (editor: EditorContext, view: EditorView, event: KeyboardEvent) =>
  !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) &&
  !(event.isComposing || editor.composing || view.composing)

/**
 * Gives the focusable element of a block widget its keys: arrows lead on, Enter shows the source, Backspace and
 * Delete remove the block.
 */
export function bindBlockWidgetKeys(
  editor: EditorContext,
  view: EditorView,
  element: HTMLElement,
  range: () => {from: number; to: number},
) {
  const run = (key: string): boolean => {
    const {from, to} = range()
    if (key.startsWith("Arrow")) return leaveBlockWidget(view, from, key === "ArrowLeft" || key === "ArrowUp")
    if (key === "Enter") editor.revealSource(from, to)
    else if ((key === "Backspace" || key === "Delete") && !editor.isReadOnly()) {
      editor.replaceRange(from, to, "")
      view.focus()
    } else return false
    return true
  }
  element.addEventListener("focus", () => resetCaretSide(view))
  element.addEventListener("keydown", event => {
    if (event.target !== element || !isPlainKey(editor, view, event) || !run(event.key)) return
    event.preventDefault()
    event.stopPropagation()
  })
}
