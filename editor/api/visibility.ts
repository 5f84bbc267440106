import {EditorView} from "@codemirror/view"
import {captureScrollAnchor, restoreScrollAnchor} from "../visual"

/** Whether the caret is the only selection, has the focus, and all of it can be seen. */
export function isCaretVisible(view: EditorView): boolean {
  const {main} = view.state.selection
  if (!view.hasFocus || !main.empty) return false
  const caret = view.coordsAtPos(main.head)
  const scroller = view.scrollDOM.getBoundingClientRect()
  return caret !== null && caret.top >= scroller.top && caret.bottom <= scroller.bottom
}

/** Keeps a block at its height on the screen while the text around it is drawn anew, or else brings it there. */
export function holdInPlace(view: EditorView, from: number) {
  const anchor = captureScrollAnchor(view, from)
  const isOnScreen = anchor.top >= 0 && anchor.top < view.scrollDOM.clientHeight
  return isOnScreen ? restoreScrollAnchor(view, anchor) : EditorView.scrollIntoView(from)
}
