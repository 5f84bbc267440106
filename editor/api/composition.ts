import type {Extension} from "@codemirror/state"
import {EditorView} from "@codemirror/view"

interface ComposingContext {
  composing: boolean
  plainTextPastePending: boolean
  finishComposition(): void
}

const isPlainPaste = ({key, ctrlKey, metaKey, shiftKey, altKey}: KeyboardEvent) =>
  (ctrlKey || metaKey) && shiftKey && !altKey && key.toLowerCase() === "v"

/** Notes when an input method composes, and whether the last key asked to paste plain text. */
export const composition = (editor: ComposingContext): Extension => [
  EditorView.domEventObservers({
    keydown(event) {
      editor.plainTextPastePending = isPlainPaste(event)
    },
    keyup() {
      editor.plainTextPastePending = false
    },
    blur() {
      editor.plainTextPastePending = false
    },
  }),
  EditorView.domEventHandlers({
    compositionstart() {
      editor.composing = true
    },
    compositionend() {
      editor.finishComposition()
    },
  }),
]

/** The key code that browsers report for keys that the input method takes. */
const composedKey = 229

/**
 * Keeps the keys of a running composition from the editor's own key handling. Inputs inside widgets look after theirs.
 * Answers the function that ends it.
 */
export function guardComposedKeys(view: EditorView, editor: {readonly composing: boolean}): () => void {
  const guard = (event: KeyboardEvent) => {
    if ((event.target as Element).closest?.(".qz-cell-input,.qz-virtual-tail")) return
    if (editor.composing || view.composing || event.isComposing || event.keyCode === composedKey)
      event.stopImmediatePropagation()
  }
  view.contentDOM.addEventListener("keydown", guard, true)
  return () => view.contentDOM.removeEventListener("keydown", guard, true)
}
