import {type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {rememberWidgetHeight} from "./heights"

interface Watched {
  editor: EditorContext
  measurementKey: string
}

/** A block that has another height now. */
interface Growth {
  element: Element
  /** Where it stands in the window now. */
  top: number
  by: number
}

/** Wheel steps up to this many lines are reading; longer ones are on the way to another place. */
const longestReadingStep = 6

/**
 * Watches how high the live blocks of a view are. Some grow once their content has come: the text that is being read,
 * under the pointer or at the window's top edge, then stays in its place.
 */
class BlockKeeper implements PluginValue {
  private readonly heights = new WeakMap<Element, number>()
  private readonly watched = new WeakMap<Element, Watched>()
  private readonly observer = new ResizeObserver(entries => this.onResize(entries))
  private readonly stop = new AbortController()
  /** Where the pointer was when the wheel last turned; nothing once the user has done something else. */
  private readingAt?: number

  constructor(private readonly view: EditorView) {
    const options = {capture: true, passive: true, signal: this.stop.signal}
    view.dom.addEventListener("wheel", event => this.onWheel(event), options)
    for (const type of ["pointerdown", "keydown"])
      view.dom.addEventListener(type, () => this.stopReading(), options)
  }

  watch(element: HTMLElement, widget: Watched) {
    this.watched.set(element, widget)
    this.observer.observe(element, {box: "border-box"})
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
      if (Math.abs(by) > 1) grown.push({element: target, top: target.getBoundingClientRect().top, by})
    }
    if (grown.length) this.holdText(grown)
  }

  private holdText(grown: Growth[]) {
    const {view, readingAt = 0} = this
    let shift = 0
    let last: Growth | undefined
    // What stood above the pointer has moved the text there.
    for (const growth of grown.sort((a, b) => a.top - b.top)) {
      if (growth.top - shift >= readingAt) break
      shift += growth.by
      last = growth
    }
    // Makes the framework measure at once, which may scroll: it holds what is at the window's top edge.
    view.requestMeasure()
    view.coordsAtPos(view.viewport.from)
    if (last) view.scrollDOM.scrollTop += last.element.getBoundingClientRect().top - last.top + shift
  }

  destroy() {
    this.stop.abort()
    this.observer.disconnect()
  }
}

export const blockKeeper = ViewPlugin.define(view => new BlockKeeper(view))
