import type {StateEffect} from "@codemirror/state"
import {EditorView} from "@codemirror/view"

/** Where somebody reads: at an end of the document, or the offset of what stands at the top of the view. */
export type ReadingPosition = "start" | "end" | number

/** Pixels below the upper edge, so that the sliver of a line doesn't count. */
const INSET = 8
/** More than any view is high: brings the space beyond the text along. */
const WHOLE_VIEW = 1e6

export function readingPosition(view: EditorView): ReadingPosition {
  const {scrollTop, scrollHeight, clientHeight} = view.scrollDOM
  if (scrollTop <= 1) return "start"
  if (scrollTop + clientHeight >= scrollHeight - 1) return "end"
  const {top} = view.scrollDOM.getBoundingClientRect()
  const {left} = view.contentDOM.getBoundingClientRect()
  return view.posAtCoords({x: left, y: top + INSET}, false)
}

/** Brings an editor with the same text to the same place. */
export function scrollToReadingPosition(position: ReadingPosition, length: number): StateEffect<unknown> {
  if (position === "start") return EditorView.scrollIntoView(0, {y: "start", yMargin: WHOLE_VIEW})
  if (position === "end") return EditorView.scrollIntoView(length, {y: "end", yMargin: WHOLE_VIEW})
  return EditorView.scrollIntoView(position, {y: "start", yMargin: 0})
}
