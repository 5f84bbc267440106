import {EditorView} from "@codemirror/view"

/** Whether the caret is the only selection, has the focus, and all of it can be seen. */
export function isCaretVisible(view: EditorView): boolean {
  const {main} = view.state.selection
  if (!view.hasFocus || !main.empty) return false
  const caret = view.coordsAtPos(main.head)
  const scroller = view.scrollDOM.getBoundingClientRect()
  return caret !== null && caret.top >= scroller.top && caret.bottom <= scroller.bottom
}

/** Keeps a position at its height on the screen while the text around it is drawn anew, or else brings it there. */
export function holdInPlace(view: EditorView, position: number) {
  const top = view.coordsAtPos(position)?.top
  const scroller = view.scrollDOM.getBoundingClientRect()
  const isOnScreen = top !== undefined && top >= scroller.top && top < scroller.bottom
  return EditorView.scrollIntoView(position, isOnScreen ? {y: "start", yMargin: top - scroller.top} : {})
}
