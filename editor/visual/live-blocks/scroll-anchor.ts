import type {StateEffect} from "@codemirror/state"
import {EditorView} from "@codemirror/view"

/** Where a block stands on the screen. */
interface ScrollAnchor {
  from: number
  /** Pixels from the scrolled area's top edge to the block's. */
  top: number
}

const blockTop = (view: EditorView, from: number) =>
  view.documentTop + view.lineBlockAt(from).top - view.scrollDOM.getBoundingClientRect().top

const captureScrollAnchor = (view: EditorView, from: number): ScrollAnchor => ({
  from,
  top: blockTop(view, from),
})

const pending = new WeakMap<EditorView, ScrollAnchor>()

/** Puts a block back where it stood, however much what is drawn above it changes with the transaction. */
function restoreScrollAnchor(view: EditorView, anchor: ScrollAnchor): StateEffect<unknown> {
  pending.set(view, anchor)
  return EditorView.scrollIntoView(anchor.from, {y: "start", yMargin: anchor.top})
}

export const scrollAnchorHandler = EditorView.scrollHandler.of((view, {head}, {y, yMargin}) => {
  const anchor = pending.get(view)
  pending.delete(view)
  if (anchor?.from !== head || anchor.top !== yMargin || y !== "start") return false
  view.scrollDOM.scrollTop += blockTop(view, anchor.from) - anchor.top
  return true
})

/**
 * Keeps the line at a place where it is, also one that begins above the screen, while the text is drawn anew. A page
 * that shows its start goes on showing it, as long as the place can be seen then.
 */
export const holdLine = (view: EditorView, position: number): StateEffect<unknown> =>
  view.scrollDOM.scrollTop < 1
    ? EditorView.scrollIntoView(position, {yMargin: 0})
    : restoreScrollAnchor(view, captureScrollAnchor(view, position))

/** Keeps a block at its height on the screen while the text around it is drawn anew, or else brings it there. */
export function holdInPlace(view: EditorView, from: number): StateEffect<unknown> {
  const anchor = captureScrollAnchor(view, from)
  const isOnScreen = anchor.top >= 0 && anchor.top < view.scrollDOM.clientHeight
  return isOnScreen ? restoreScrollAnchor(view, anchor) : EditorView.scrollIntoView(from)
}
