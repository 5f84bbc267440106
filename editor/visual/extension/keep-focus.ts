/*
 * Keeps the place of the focus visible, whether it is the editor's caret, a table cell's input or
 * a block without a caret. A scroll handler leaves room below the caret when the framework scrolls
 * to it. A plugin follows the focus for some frames after a key that moves it, until the place is
 * steady or the user does something else. Both measure a rectangle and leave the scrolling to
 * `scrollRectIntoView`.
 */
import {EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import {isElement} from "../../page-nodes"
import {isComposing} from "../../syntax"
import {caretRect} from "../navigation/caret-rect"
import {roomBelow, scrollRectIntoView} from "../navigation/scroll-into-view"

type Direction = -1 | 0 | 1

/**
 * A key missing here ends the following. With 0 it goes on, but no side is known from which an
 * element was entered.
 */
const directions: Readonly<Record<string, Direction>> = {
  ArrowUp: -1,
  PageUp: -1,
  ArrowDown: 1,
  PageDown: 1,
  ArrowLeft: 0,
  ArrowRight: 0,
  Home: 0,
  End: 0,
  Enter: 0,
}

/** The place of the focus within an element that shows no caret: one line high, at the edge that was entered. */
function edgeRect(view: EditorView, element: Element, direction: Direction) {
  // With a line height of 20, a block from 100 to 400 gives 380 to 400 when entered upwards, else
  // 100 to 120. A block lower than a line counts whole.
  const {left, top, bottom, height} = element.getBoundingClientRect()
  const shown = Math.min(height, view.defaultLineHeight)
  return new DOMRect(left, direction < 0 ? bottom - shown : top, 0, shown)
}

function editorCaretRect(view: EditorView, direction: Direction) {
  const {head, assoc} = view.state.selection.main
  // Where a line wraps, one position has two places. The selection's own side decides, then the
  // direction of the key, then the side after the position.
  const caret = view.coordsAtPos(head, (assoc as Direction) || direction || 1)
  return caret && new DOMRect(caret.left, caret.top, 0, caret.bottom - caret.top)
}

/** Scrolls whatever has the focus in the editor into view. Answers whether anything had to scroll. */
export function scrollFocusIntoView(view: EditorView, direction: Direction): boolean {
  const element = view.root.activeElement
  if (!isElement(element) || !view.dom.contains(element)) return false
  const rect = () => {
    if (element.matches(".qz-virtual-tail-input")) return element.getBoundingClientRect()
    if (element === view.contentDOM) return editorCaretRect(view, direction)
    if (element.matches(".qz-cell-input")) return caretRect(element, direction)
    if (element.matches(".qz-rendered-block, .qz-image, td, th")) return edgeRect(view, element, direction)
    return null
  }
  return scrollRectIntoView(element, rect)
}

/**
 * Keys and typing leave some room below the caret. An effect that scrolls with a margin of 0 asks for no more than
 * to see its place.
 */
const roomBelowCaret = EditorView.scrollHandler.of((view, {empty}, {y, yMargin}) => {
  // Answering false below lets the framework scroll as usual; this only adds a measurement after
  // it. The shared key keeps one such request waiting at a time.
  if (empty && y === "nearest" && yMargin)
    view.requestMeasure({
      key: roomBelowCaret,
      read() {
        const {scrollDOM, contentDOM} = view
        const caret = editorCaretRect(view, 0)
        const room = scrollDOM.getBoundingClientRect().bottom - (caret?.bottom ?? 0)
        return room < roomBelow(contentDOM, scrollDOM.clientHeight) ? caret : null
      },
      write: caret => void scrollRectIntoView(view.contentDOM, () => caret),
    })
  return false
})

/**
 * If nothing has to scroll, the second frame in a row without scrolling ends the run. Each scroll
 * sets the misses back to 0, and after six frames it ends in any case.
 */
const framesPerRun = 6
const missesPerRun = 2

/** After a key that moves the caret, follows it for a few frames, while widgets above still take their height. */
class FocusKeeper implements PluginValue {
  private run = 0
  private frame = 0
  private destroyed = false
  private readonly window: Window

  constructor(private readonly view: EditorView) {
    this.window = view.dom.ownerDocument.defaultView!
    view.dom.addEventListener("keydown", this.onKeyDown, true)
    view.dom.addEventListener("pointerdown", this.cancel, true)
    this.window.addEventListener("wheel", this.cancel, {capture: true, passive: true})
  }

  /**
   * Cancelling the frame alone wouldn't do: a microtask or measurement may still wait. They carry
   * the number of their run and do nothing once it has changed.
   */
  private readonly cancel = () => {
    this.run++
    this.window.cancelAnimationFrame(this.frame)
  }

  private readonly onKeyDown = (event: KeyboardEvent) => {
    const direction = directions[event.key]
    const isComposed = isComposing(this.view.state) || event.isComposing || event.keyCode === 229
    if (isComposed || direction === undefined) return this.cancel()
    if ((event.target as Element).closest("button, select, [data-qz-editor-ui]")) return
    this.cancel()
    const {run} = this
    queueMicrotask(() => this.follow(run, direction))
  }

  private isCurrent(run: number) {
    return !this.destroyed && run === this.run
  }

  private follow(run: number, direction: Direction, frames = framesPerRun, misses = 0) {
    if (!this.isCurrent(run)) return
    // The frame is asked for in the write phase, so the editor has measured its layout before the
    // focus is looked up. `rect` then sees heights that widgets have taken meanwhile.
    this.view.requestMeasure({
      key: this,
      read: () => undefined,
      write: () => {
        this.window.cancelAnimationFrame(this.frame)
        this.frame = this.window.requestAnimationFrame(() => {
          if (!this.isCurrent(run)) return
          const missed = scrollFocusIntoView(this.view, direction) ? 0 : misses + 1
          if (frames > 1 && missed < missesPerRun) this.follow(run, direction, frames - 1, missed)
        })
      },
    })
  }

  destroy() {
    this.destroyed = true
    this.cancel()
    this.view.dom.removeEventListener("keydown", this.onKeyDown, true)
    this.view.dom.removeEventListener("pointerdown", this.cancel, true)
    this.window.removeEventListener("wheel", this.cancel, {capture: true})
  }
}

export const keepFocusInView = [roomBelowCaret, ViewPlugin.fromClass(FocusKeeper)]
