import type {EditorView} from "@codemirror/view"

/** Whether the caret is the only selection, has the focus, and all of it can be seen. */
export function isCaretVisible(view: EditorView): boolean {
  const {main} = view.state.selection
  if (!view.hasFocus || !main.empty) return false
  const caret = view.coordsAtPos(main.head)
  const scroller = view.scrollDOM.getBoundingClientRect()
  return caret !== null && caret.top >= scroller.top && caret.bottom <= scroller.bottom
}
