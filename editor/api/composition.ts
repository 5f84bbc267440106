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

/** Tells of a composition's end in place of the browser, which forgets it when the composed text was drawn anew. */
export const endLostComposition = (input: HTMLElement) =>
  input.dispatchEvent(new CompositionEvent("compositionend", {bubbles: true}))

/**
 * Where composed text begins its node of the page, the browser moves it to another one as soon as it holds a blank. The
 * framework would then take what stays behind for the composed text and draw the real one anew, which breaks the
 * composition off. Brings both together again.
 */
class ComposedNode {
  private node?: Node

  constructor(private readonly view: EditorView) {}

  beforeInput(event: InputEvent) {
    if (event.inputType !== "insertCompositionText") return
    // The selection covers what is replaced; the event's own range may name another node's end.
    const selection = (this.view.root as Document).getSelection()
    const replaced = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    this.node = replaced?.startOffset === 0 ? replaced.startContainer : undefined
    // Marks that show are no place to move to: the text would look like them.
    this.view.dom.classList.toggle("qz-locked-marks", !!this.node && !this.isInMark(this.node))
  }

  input() {
    const {node, view} = this
    view.dom.classList.remove("qz-locked-marks")
    this.node = undefined
    const composed = (view.root as Document).getSelection()?.focusNode
    if (!(node instanceof Text && composed instanceof Text) || node === composed || !node.isConnected) return
    composed.appendData(node.data)
    node.remove()
  }

  private isInMark = ({parentElement}: Node) => !!parentElement?.closest(".qz-source-marker")
}

/**
 * Keeps the keys of a running composition from the editor's own key handling, and the composition from breaking off.
 * Inputs inside widgets look after theirs. Answers the function that ends it.
 */
export function guardComposition(
  view: EditorView,
  editor: {readonly isComposing: boolean; readonly destroyed: boolean},
): () => void {
  const {contentDOM} = view
  const isOwn = ({target}: Event) =>
    !(target as Element).closest?.("textarea,.qz-cell-input,.qz-virtual-tail")
  const composed = new ComposedNode(view)
  const listeners = {
    keydown(event: KeyboardEvent) {
      if (!isOwn(event)) return
      if (event.isComposing || event.keyCode === composedKey) event.stopImmediatePropagation()
      else if (editor.isComposing) endLostComposition(contentDOM)
    },
    beforeinput(event: InputEvent) {
      if (isOwn(event)) composed.beforeInput(event)
    },
    blur() {
      // The browser ends a composition before the focus leaves.
      setTimeout(() => {
        if (!editor.destroyed && editor.isComposing && view.root.activeElement !== contentDOM)
          endLostComposition(contentDOM)
      })
    },
  }
  for (const [type, listener] of Object.entries(listeners))
    contentDOM.addEventListener(type, listener as EventListener, true)
  // Behind any other listener, wherever it stands, the framework already reads what the browser has written.
  const window = contentDOM.ownerDocument.defaultView!
  const onInput = ({target}: Event) => contentDOM.contains(target as Node) && composed.input()
  window.addEventListener("input", onInput, true)
  return () => {
    window.removeEventListener("input", onInput, true)
    for (const [type, listener] of Object.entries(listeners))
      contentDOM.removeEventListener(type, listener as EventListener, true)
  }
}
