import {EditorView} from "@codemirror/view"

/**
 * Keeps Tab for the text. The framework would let it lead out of the editor for two seconds after Escape, and what is
 * typed then would be lost.
 */
export const tabStaysInText = EditorView.domEventObservers({
  keydown({key}, view) {
    if (key === "Escape") queueMicrotask(() => view.setTabFocusMode(false))
  },
})
