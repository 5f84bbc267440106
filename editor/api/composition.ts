import type {Extension} from "@codemirror/state"
import {EditorView} from "@codemirror/view"

interface ComposingHost {
  composing: boolean
  plainTextPastePending: boolean
  finishComposition(): void
}

const isPlainPaste = ({key, ctrlKey, metaKey, shiftKey, altKey}: KeyboardEvent) =>
  (ctrlKey || metaKey) && shiftKey && !altKey && key.toLowerCase() === "v"

/** Notes when an input method composes, and whether the last key asked to paste plain text. */
export const composition = (host: ComposingHost): Extension => [
  EditorView.domEventObservers({
    keydown(event) {
      host.plainTextPastePending = isPlainPaste(event)
    },
    keyup() {
      host.plainTextPastePending = false
    },
    blur() {
      host.plainTextPastePending = false
    },
  }),
  EditorView.domEventHandlers({
    compositionstart() {
      host.composing = true
    },
    compositionend() {
      host.finishComposition()
    },
  }),
]

/** The key code that browsers report for keys that the input method takes. */
const composedKey = 229

/**
 * Keeps the keys of a running composition from the editor's own key handling. Inputs inside widgets look after theirs.
 * Answers the function that ends it.
 */
export function guardComposedKeys(view: EditorView, host: {readonly composing: boolean}): () => void {
  const guard = (event: KeyboardEvent) => {
    if ((event.target as Element).closest?.(".qz-cell-input,.qz-virtual-tail")) return
    if (host.composing || view.composing || event.isComposing || event.keyCode === composedKey)
      event.stopImmediatePropagation()
  }
  view.contentDOM.addEventListener("keydown", guard, true)
  return () => view.contentDOM.removeEventListener("keydown", guard, true)
}
