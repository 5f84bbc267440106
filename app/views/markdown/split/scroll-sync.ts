import type {EditorView} from "@codemirror/view"
import type {ScrollSyncMode} from "../../../stores"
import {readingPosition, scrollTopAt} from "../reading-position"

/** Milliseconds after an edit in which the page may move by itself: that is no scrolling by the user. */
const QUIET = 400
/** Frames that a half gets for the true heights of what came into view. */
const SETTLING = 4

const canScroll = ({scrollDOM: {scrollHeight, clientHeight}}: EditorView) => scrollHeight > clientHeight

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
  /** How many times something else is about to scroll the halves. */
  let holds = 0

  const isEcho = ({scrollTop}: Element, expected: number | undefined) =>
    expected !== undefined && Math.abs(scrollTop - expected) < 2

  function follow(leader: EditorView, follower: EditorView, rounds = SETTLING) {
    cancelAnimationFrame(frame)
    const element = follower.scrollDOM
    element.scrollTop = scrollTopAt(follower, readingPosition(leader))
    placed.set(element, element.scrollTop)
    if (rounds) frame = requestAnimationFrame(() => follow(leader, follower, rounds - 1))
  }

  /** @param origin the half that the other one follows now, if the user wants that */
  function synchronize(origin = mode() === "source-follows-preview" ? "page" : "source") {
    const shown = halves()
    const isWanted =
      mode() === "both" ||
      mode() === (origin === "source" ? "preview-follows-source" : "source-follows-preview")
    if (!shown || !isWanted || !canScroll(shown.source) || !canScroll(shown.page)) return
    if (shown.source.state.doc.length !== shown.page.state.doc.length) {
      // The page is a moment behind what is typed.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => synchronize(origin))
      return
    }
    if (origin === "source") follow(shown.source, shown.page)
    else follow(shown.page, shown.source)
  }

  return {
    synchronize,
    /** For the scroll events of both halves. */
    scrolled({target}: Event) {
      const shown = halves()
      if (!shown || holds || !(target instanceof Element)) return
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
    /** Brings both halves to a place, each by itself. */
    async hold(placing: Promise<unknown>) {
      holds++
      await placing.finally(() => holds--)
      synchronize()
    },
    edited() {
      quietUntil = performance.now() + QUIET
    },
    dispose: () => cancelAnimationFrame(frame),
  }
}

export type ScrollSync = ReturnType<typeof createScrollSync>
