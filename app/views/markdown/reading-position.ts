import type {EditorView} from "@codemirror/view"
import {abortedByInput} from "./until-input"

/**
 * Where somebody reads, as an offset of the text: what stands at the top of the view, and from there down to its lower
 * edge on the last screen, so that one end of the text shows with it in every view. Within a paragraph, a table or a
 * picture it says how much of that lies above.
 */
type ReadingPosition = number

/** Frames that an editor gets for the true heights of the lines that come into view, pictures among them. */
const MAX_FRAMES = 600
/** Frames without a change after which they are known. */
const STABLE_FRAMES = 3

/** How far a view can be scrolled, and the part of that in which the place that counts moves down the view. */
function measure({scrollDOM: {scrollHeight, clientHeight}}: EditorView) {
  const range = Math.max(0, scrollHeight - clientHeight)
  return {range, clientHeight, last: Math.min(range, clientHeight) || 1}
}

export function readingPosition(view: EditorView): ReadingPosition {
  const {range, clientHeight, last} = measure(view)
  const {scrollTop} = view.scrollDOM
  if (scrollTop < 1) return 0
  if (scrollTop > range - 1) return view.state.doc.length
  const seen = scrollTop + clientHeight * Math.max(0, 1 - (range - scrollTop) / last)
  const within = seen - view.documentPadding.top
  const {from, length, top, height} = view.lineBlockAtHeight(within)
  // With the line's break, as empty lines have a height, too.
  return from + (length + 1) * Math.min(1, Math.max(0, within - top) / (height || 1))
}

/** The scroll position at which an editor shows a place. */
export function scrollTopAt(view: EditorView, position: ReadingPosition): number {
  const {range, clientHeight, last} = measure(view)
  const {doc} = view.state
  if (position <= 0) return 0
  if (position >= doc.length) return range
  const {from, length, top, height} = view.lineBlockAt(Math.floor(position))
  const seen = view.documentPadding.top + top + (height * (position - from)) / (length + 1)
  const start = range - last
  return seen <= start ? seen : start + (seen - start) / (1 + clientHeight / last)
}

/** Scrolls to a place. Answers whether the editor was there already. */
function goTo(view: EditorView, position: ReadingPosition): boolean {
  const {scrollDOM} = view
  const before = scrollDOM.scrollTop
  scrollDOM.scrollTop = scrollTopAt(view, position)
  return Math.abs(scrollDOM.scrollTop - before) < 1
}

/** Whether pictures or diagrams are still on their way, and with them their heights. */
function isWaiting({contentDOM}: EditorView) {
  // The framework has empty images of its own beside widgets.
  const images = contentDOM.querySelectorAll<HTMLImageElement>("img:not(.cm-widgetBuffer)")
  return (
    contentDOM.querySelector(".qz-diagram-loading") !== null ||
    [...images].some(({complete, currentSrc}) => !complete || !currentSrc)
  )
}

/**
 * Brings editors with the same text to the same place, again and again while they learn how high the lines there are.
 * The user's first input there ends it, and so does whoever hides the text, changes it or selects something else in it.
 */
export async function showReadingPosition(views: readonly EditorView[], position: ReadingPosition) {
  // A click on the note's own row, say, leads nowhere else.
  const frame = views[0]!.dom.closest(".markdown-frame")!
  const input = abortedByInput(frame)
  const states = views.map(({state}) => state)
  const isLeft = ({state: {doc, selection}, scrollDOM}: EditorView, index: number) =>
    doc !== states[index]!.doc || selection !== states[index]!.selection || !scrollDOM.clientHeight
  let stable = 0
  for (let frame = 0; frame < MAX_FRAMES && stable < STABLE_FRAMES; frame++) {
    if (input.signal.aborted || views.some(isLeft)) break
    const wereThere = views.map(view => goTo(view, position))
    stable = wereThere.every(Boolean) && !views.some(isWaiting) ? stable + 1 : 0
    await new Promise(requestAnimationFrame)
  }
  input.abort()
}
