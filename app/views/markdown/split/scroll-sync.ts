import type {Text} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {scanMarkdownHeadings} from "../../../../editor/markdown/heading-labels"
import type {ScrollSyncMode} from "../../../stores"

/** Milliseconds after an edit in which the page may move by itself: that is no scrolling by the user. */
const QUIET = 400
/** Frames that a half gets for the true heights of what came into view. */
const SETTLING = 4

const headings = new WeakMap<Text, number[]>()

/** Where the headings of a document begin. */
function headingsOf(doc: Text): number[] {
  const known = headings.get(doc)
  if (known) return known
  const offsets = scanMarkdownHeadings(doc.toString()).map(({offset}) => offset)
  headings.set(doc, offsets)
  return offsets
}

const rangeOf = ({scrollDOM: {scrollHeight, clientHeight}}: EditorView) =>
  Math.max(0, scrollHeight - clientHeight)

/** The scroll position at which a place in the text stands at the top. */
const topOf = (view: EditorView, offset: number) =>
  Math.min(view.lineBlockAt(offset).top + view.documentPadding.top, rangeOf(view))

/**
 * The scroll position of one editor that shows what another one with the same text shows: headings stand beside each
 * other, and what lies between two of them is stretched.
 */
export function mapScrollPosition(from: EditorView, to: EditorView): number {
  const position = from.scrollDOM.scrollTop
  const range = rangeOf(from)
  if (position <= 0) return 0
  if (position >= range) return rangeOf(to)
  const {doc} = from.state
  const offsets = headingsOf(doc)
  const {from: shown} = from.lineBlockAtHeight(position - from.documentPadding.top)
  let next = offsets.findIndex(offset => offset > shown)
  if (next < 0) next = offsets.length
  // The line at the top may be the one above a heading that shows already.
  while (next < offsets.length && topOf(from, offsets[next]!) <= position) next++
  const placeOf = (index: number) => {
    const offset = offsets[index]
    if (index < 0) return {from: 0, to: 0}
    return offset === undefined
      ? {from: range, to: rangeOf(to)}
      : {from: topOf(from, offset), to: topOf(to, offset)}
  }
  const [above, below] = [placeOf(next - 1), placeOf(next)]
  return above.to + ((below.to - above.to) * (position - above.from)) / (below.from - above.from || 1)
}

interface Halves {
  source: EditorView
  page: EditorView
}

/** Lets one half of the split view follow the other, as the user wants it. */
export function createScrollSync(halves: () => Halves | undefined, mode: () => ScrollSyncMode) {
  /** Where a half was put: its event then is an echo. */
  const placed = new WeakMap<Element, number>()
  let quietUntil = 0
  let frame = 0
  /** What the user has scrolled last. */
  let scrolledLast: Element | undefined

  const isEcho = ({scrollTop}: Element, expected: number | undefined) =>
    expected !== undefined && Math.abs(scrollTop - expected) < 2

  function follow(leader: EditorView, follower: EditorView, rounds = SETTLING) {
    cancelAnimationFrame(frame)
    const element = follower.scrollDOM
    element.scrollTop = mapScrollPosition(leader, follower)
    placed.set(element, element.scrollTop)
    if (rounds) frame = requestAnimationFrame(() => follow(leader, follower, rounds - 1))
  }

  function synchronize(origin: "source" | "page") {
    const shown = halves()
    const isWanted =
      mode() === "both" ||
      mode() === (origin === "source" ? "preview-follows-source" : "source-follows-preview")
    if (!shown || !isWanted) return
    if (shown.source.state.doc.length !== shown.page.state.doc.length) {
      // The page is a moment behind what is typed.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => synchronize(origin))
      return
    }
    if (!rangeOf(shown.source) || !rangeOf(shown.page)) return
    if (origin === "source") follow(shown.source, shown.page)
    else follow(shown.page, shown.source)
  }

  return {
    synchronize,
    /** For the scroll events of both halves. */
    scrolled({target}: Event) {
      const shown = halves()
      if (!shown || !(target instanceof Element)) return
      const expected = placed.get(target)
      placed.delete(target)
      if (isEcho(target, expected)) return
      const isPage = target === shown.page.scrollDOM
      if (isPage ? performance.now() <= quietUntil : target !== shown.source.scrollDOM) return
      scrolledLast = target
      synchronize(isPage ? "page" : "source")
    },
    /** The half in which the user reads; nothing while there is one view only. */
    readHalf() {
      const shown = halves()
      return shown?.page.scrollDOM === scrolledLast ? shown?.page : shown?.source
    },
    edited() {
      quietUntil = performance.now() + QUIET
    },
    dispose: () => cancelAnimationFrame(frame),
  }
}
