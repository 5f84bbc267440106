import {EditorView} from "@codemirror/view"

/** A caret that comes back to the first line brings the margin above it along, not just the line's own height. */
export const showPageStart = EditorView.scrollHandler.of((view, {head}, {y}) => {
  if (y !== "nearest" || head > view.state.doc.line(1).to) return false
  const {scrollDOM, documentPadding} = view
  const {top, bottom} = view.lineBlockAt(head)
  const isShown = scrollDOM.scrollTop <= top + documentPadding.top
  if (isShown || bottom + documentPadding.top > scrollDOM.clientHeight) return false
  scrollDOM.scrollTop = 0
  return true
})
