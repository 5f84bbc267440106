import {EditorView} from "@codemirror/view"
import {focusQuietly} from "../navigation/caret"
import {scrollRectIntoView} from "../navigation/scroll-into-view"

/** What moves the focus into the empty line below an editor's last block; answers false where there is none. */
export const tailControllers = new WeakMap<EditorView, {focus(): boolean}>()

export const tailInputOf = (view: EditorView) => view.dom.querySelector<HTMLElement>(".qz-virtual-tail-input")

/** Takes the framework's drop cursor away, which a drag that ends elsewhere leaves behind. */
export function clearDropCursor(view: EditorView) {
  if (view.scrollDOM.querySelector(".cm-dropCursor"))
    view.contentDOM.dispatchEvent(new DragEvent("dragleave"))
}

export function focusTailInput(view: EditorView, input: HTMLElement): true {
  clearDropCursor(view)
  focusQuietly(input)
  scrollRectIntoView(input, () => input.getBoundingClientRect())
  return true
}

/** Moves the focus into the empty line below the last block. Answers false when the document has none. */
export function focusVirtualTail(view: EditorView): boolean {
  const controller = tailControllers.get(view)
  if (controller) return controller.focus()
  const input = tailInputOf(view)
  if (!input || view.dom.dataset.qzMode !== "visual" || !view.state.facet(EditorView.editable)) return false
  return focusTailInput(view, input)
}
