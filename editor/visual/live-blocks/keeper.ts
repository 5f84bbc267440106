import {Prec} from "@codemirror/state"
import {EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {rememberWidgetHeight} from "./heights"
import type {LiveBlock} from "./live-block"

interface Watched {
  editor: EditorContext
  measurementKey: string
}

/** How many blocks without a widget a view keeps, and how many bytes they may hold. */
const restingLimit = {blocks: 12, bytes: 8 * 1024 * 1024}

/** The view that a live block belongs to. */
const keepers = new WeakMap<Element, BlockKeeper>()

/** Parts with a live block whose widget has gone: its view may keep it for a while. */
export function letGo(block: LiveBlock) {
  if (!keepers.get(block.dom)?.rest(block)) block.destroy()
}

/** Lets the framework see other heights at once. It may scroll then. */
export function measureNow(view: EditorView) {
  view.requestMeasure()
  view.coordsAtPos(view.viewport.from)
}

/** A block that has another height now. */
interface Growth {
  element: Element
  /** Where it stands in the window now. */
  top: number
  height: number
  by: number
}

/** Wheel steps up to this many lines are reading; longer ones are on the way to another place. */
const longestReadingStep = 6

/**
 * Watches how high the live blocks of a view are. Some grow once their content has come: the text that is being read,
 * where the user was led to, under the pointer or at the window's top edge, then stays in its place.
 */
class BlockKeeper implements PluginValue {
  private readonly heights = new WeakMap<Element, number>()
  private readonly watched = new WeakMap<Element, Watched>()
  private readonly observer = new ResizeObserver(entries => this.onResize(entries))
  private readonly resting = new Map<string, {block: LiveBlock; bytes: number}>()
  private readonly stop = new AbortController()
  /**
   * Where the pointer was when the wheel last turned, or where a place stands that the view scrolled to, such as that
   * of the caret; nothing once the user has done something else.
   */
  private readingAt?: number

  constructor(private readonly view: EditorView) {
    const options = {capture: true, passive: true, signal: this.stop.signal}
    view.dom.addEventListener("wheel", event => this.onWheel(event), options)
    for (const type of ["pointerdown", "keydown"])
      view.dom.addEventListener(type, () => this.stopReading(), options)
  }

  watch(element: HTMLElement, widget: Watched) {
    this.watched.set(element, widget)
    keepers.set(element, this)
    this.observer.observe(element, {box: "border-box"})
  }

  /** Takes a live block in until its content is to be seen again. Answers false when it isn't worth it. */
  rest(block: LiveBlock): boolean {
    const bytes = this.stop.signal.aborted ? undefined : block.rest?.()
    if (bytes === undefined) return false
    const key = this.watched.get(block.dom)!.measurementKey
    this.resting.get(key)?.block.destroy()
    this.resting.delete(key)
    this.resting.set(key, {block, bytes})
    this.clearOut()
    return true
  }

  /** Drops those that have been resting longest. */
  private clearOut() {
    let held = 0
    for (const {bytes} of this.resting.values()) held += bytes
    for (const [key, {block, bytes}] of this.resting) {
      if (this.resting.size <= restingLimit.blocks && held <= restingLimit.bytes) return
      held -= bytes
      this.resting.delete(key)
      block.destroy()
    }
  }

  /** The resting block that shows what a widget is to show. */
  wake(widget: Watched): LiveBlock | undefined {
    const block = this.resting.get(widget.measurementKey)?.block
    this.resting.delete(widget.measurementKey)
    if (block?.update(widget)) return block
    block?.destroy()
  }

  private onWheel({deltaY, deltaMode, clientY}: WheelEvent) {
    if (!deltaY) return
    const {defaultLineHeight, dom} = this.view
    const unit = [1, defaultLineHeight, dom.clientHeight][deltaMode]!
    const isReading = Math.abs(deltaY) * unit <= longestReadingStep * defaultLineHeight
    this.readingAt = isReading ? clientY : undefined
  }

  private stopReading() {
    this.readingAt = undefined
  }

  /** The view scrolls to a place of the text. */
  arrive(position: number) {
    this.view.requestMeasure({
      key: this,
      read: view => view.coordsAtPos(position)?.top,
      write: top => {
        this.readingAt = top
      },
    })
  }

  /** Changes what a block shows, and so its height, while the text that is being read stays where it is. */
  change(block: HTMLElement, change: () => void) {
    const {view, readingAt = 0} = this
    const edge = Math.max(readingAt, view.scrollDOM.getBoundingClientRect().top)
    const text = Array.from(view.contentDOM.children).find(
      child => child !== block && child.getBoundingClientRect().bottom > edge,
    )
    const before = text?.getBoundingClientRect().top ?? 0
    change()
    if (!text) return
    this.heights.set(block, block.getBoundingClientRect().height)
    measureNow(view)
    view.scrollDOM.scrollTop += text.getBoundingClientRect().top - before
  }

  private onResize(entries: readonly ResizeObserverEntry[]) {
    const grown: Growth[] = []
    for (const {target, borderBoxSize} of entries) {
      const height = borderBoxSize[0]!.blockSize
      const watched = this.watched.get(target)
      // Elements without height are hidden, or have left the page.
      if (!height || !watched) continue
      const by = height - (this.heights.get(target) ?? height)
      this.heights.set(target, height)
      rememberWidgetHeight(watched.editor, watched.measurementKey, height)
      if (Math.abs(by) <= 1) continue
      const {top} = target.getBoundingClientRect()
      // What grows under the user's hands, such as a cell of a table, stays where it is itself.
      const isWritten = target.contains(target.ownerDocument.activeElement)
      if (!isWritten && !this.isAllThatShows(top, height - by)) grown.push({element: target, top, height, by})
    }
    if (grown.length) this.holdText(grown)
  }

  /** Whether nothing else is read than a block that stood so, such as a long table. */
  private isAllThatShows(top: number, height: number) {
    const window = this.view.scrollDOM.getBoundingClientRect()
    return top <= window.top && top + height >= window.bottom
  }

  /**
   * Whether the framework has seen a block's new height before this did. It holds what is at the window's top edge, and
   * so has scrolled by what has changed above.
   */
  private isHeld({element, top, height}: Growth) {
    const {view} = this
    const measured = view.lineBlockAt(view.posAtDOM(element)).height
    // A picture stands in a line that is a little higher.
    const line = element.closest(".cm-line")?.getBoundingClientRect().height ?? height
    return Math.abs(measured - line) < 1 && top + height <= view.scrollDOM.getBoundingClientRect().top + 12
  }

  private holdText(grown: Growth[]) {
    const {view, readingAt = 0} = this
    let shift = 0
    let last: Growth | undefined
    // What stood above the pointer has moved the text there.
    for (const growth of grown.sort((a, b) => a.top - b.top)) {
      if (growth.top - shift >= readingAt) break
      if (this.isHeld(growth)) continue
      shift += growth.by
      last = growth
    }
    measureNow(view)
    if (last) view.scrollDOM.scrollTop += last.element.getBoundingClientRect().top - last.top + shift
  }

  destroy() {
    this.stop.abort()
    this.observer.disconnect()
    for (const {block} of this.resting.values()) block.destroy()
  }
}

export const blockKeeper = ViewPlugin.define(view => new BlockKeeper(view), {
  // What is only held in its place has been handled before.
  provide: plugin =>
    Prec.low(
      EditorView.scrollHandler.of((view, {head}) => {
        view.plugin(plugin)?.arrive(head)
        return false
      }),
    ),
})
