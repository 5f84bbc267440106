import type {Extension} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {keyName} from "../shortcuts"
import type {ComposedText} from "./composed-text"

interface ComposingContext {
  plainTextPastePending: boolean
  finishComposition(): void
}

const isPlainPaste = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey) && event.shiftKey && !event.altKey && keyName(event) === "v"

/** Notes when an input method has composed, and whether the last key asked to paste plain text. */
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
    compositionend() {
      editor.finishComposition()
    },
  }),
]

/** The key code that browsers report for keys that the input method takes. */
const composedKey = 229

/** Tells of a composition's end in place of the browser, which forgets it when the composed text was drawn anew. */
export const endLostComposition = (input: HTMLElement) =>
  input.dispatchEvent(new CompositionEvent("compositionend", {bubbles: true}))

/**
 * Keeps the keys of a running composition from the editor's own key handling, and the composition from breaking off.
 * Inputs inside widgets look after theirs. Answers the function that ends it.
 */
export function guardComposition(
  view: EditorView,
  editor: {
    composing: boolean
    readonly isComposing: boolean
    readonly destroyed: boolean
    readonly composedText: ComposedText
  },
): () => void {
  const {contentDOM} = view
  const isOwn = ({target}: Event) =>
    !(target as Element).closest?.("textarea,.qz-cell-input,.qz-virtual-tail")
  const listeners = {
    keydown(event: KeyboardEvent) {
      if (!isOwn(event)) return
      if (event.isComposing || event.keyCode === composedKey) event.stopImmediatePropagation()
      else if (editor.isComposing) endLostComposition(contentDOM)
    },
    // Before the framework hears of it, which deletes a selection over several lines.
    compositionstart(event: Event) {
      if (isOwn(event)) editor.composing = true
    },
    beforeinput(event: InputEvent) {
      if (isOwn(event)) editor.composedText.beforeInput(event, view)
    },
    blur() {
      // It goes on when the window gets the keyboard back.
      if (!contentDOM.ownerDocument.hasFocus()) return
      // The browser ends a composition before the focus leaves, even if that comes back at once.
      setTimeout(() => {
        if (!editor.destroyed && editor.isComposing) endLostComposition(contentDOM)
      })
    },
  }
  for (const [type, listener] of Object.entries(listeners))
    contentDOM.addEventListener(type, listener as EventListener, true)
  return () => {
    for (const [type, listener] of Object.entries(listeners))
      contentDOM.removeEventListener(type, listener as EventListener, true)
  }
}
