import {isolateHistory} from "@codemirror/commands"
import type {Extension} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {failure} from "../../packages/core"
import {ComposedText} from "../commands"
import {nextTask} from "../pace"
import {isElement} from "../page-nodes"
import {keyName} from "../shortcuts"
import {isComposing, setComposing} from "../syntax"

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
const endLostComposition = (input: HTMLElement) =>
  input.dispatchEvent(new CompositionEvent("compositionend", {bubbles: true}))

/** An input method at work, in the text or in an input of a widget. What would disturb it waits for its end. */
export class Composition {
  readonly text = new ComposedText()
  private readonly waiting: (() => void)[] = []

  /** @param onEnd does what has waited */
  constructor(
    private readonly editor: {readonly view: EditorView; readonly destroyed: boolean},
    private readonly onEnd: () => void,
  ) {}

  /** Whether the text's state knows of it. */
  get isKnown() {
    return isComposing(this.editor.view.state)
  }

  set isKnown(isKnown) {
    // What is composed is an undo step of its own.
    if (isKnown !== this.isKnown)
      this.editor.view.dispatch({
        effects: setComposing.of(isKnown),
        annotations: isolateHistory.of("full"),
      })
  }

  get isRunning() {
    const {destroyed, view} = this.editor
    return !destroyed && (this.isKnown || view.composing)
  }

  whenOver(): Promise<void> {
    return this.isRunning ? new Promise(resolve => this.waiting.push(resolve)) : Promise.resolve()
  }

  /** To be called when a composition has ended, in the text or in an input of a widget. */
  finish() {
    const {editor} = this
    // The framework reads the text that the composition leaves first: a transaction before that would undo it.
    queueMicrotask(() => {
      if (!editor.destroyed) this.isKnown = false
    })
    setTimeout(() => {
      if (editor.destroyed || this.isRunning) return
      this.onEnd()
      this.release()
    })
  }

  /** Nobody waits any more. */
  release() {
    for (const resolve of this.waiting.splice(0)) resolve()
  }

  /** Takes what is spelled as it stands. */
  async end() {
    const {dom, contentDOM} = this.editor.view
    const {activeElement} = dom.ownerDocument
    const input = isElement(activeElement) && dom.contains(activeElement) ? activeElement : contentDOM
    input.blur()
    await nextTask()
    if (this.isRunning) endLostComposition(input)
    await nextTask()
    if (this.isRunning) throw failure("compositionRuns")
  }
}

/**
 * Keeps the keys of a running composition from the editor's own key handling, and the composition from breaking off.
 * Inputs inside widgets look after theirs. Answers the function that ends it.
 */
export function guardComposition(view: EditorView, composition: Composition): () => void {
  const {contentDOM} = view
  const isOwn = ({target}: Event) =>
    !(target as Element).closest?.("textarea,.qz-cell-input,.qz-virtual-tail")
  const listeners = {
    keydown(event: KeyboardEvent) {
      if (!isOwn(event)) return
      if (event.isComposing || event.keyCode === composedKey) event.stopImmediatePropagation()
      else if (composition.isRunning) endLostComposition(contentDOM)
    },
    compositionstart(event: Event) {
      if (isOwn(event)) composition.isKnown = true
    },
    blur(event: Event) {
      // It goes on when the window gets the keyboard back.
      if (!isOwn(event) || !composition.isRunning || !contentDOM.ownerDocument.hasFocus()) return
      // The browser ends a composition before the focus leaves, even if that comes back at once.
      setTimeout(() => {
        if (composition.isRunning) endLostComposition(contentDOM)
      })
    },
  }
  const unfollow = composition.text.follow(view, isOwn)
  for (const [type, listener] of Object.entries(listeners))
    contentDOM.addEventListener(type, listener as EventListener, true)
  return () => {
    unfollow()
    for (const [type, listener] of Object.entries(listeners))
      contentDOM.removeEventListener(type, listener as EventListener, true)
  }
}
