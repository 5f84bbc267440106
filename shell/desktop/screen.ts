/*
 * Answers questions about displays and the pointer from the best source at hand. A run without a
 * display gets a fixed screen; otherwise the X server is asked, then the browser, then what was
 * remembered from an earlier answer of the browser, and at last a modest default. The other
 * questions about displays build on that answer, so it is never empty. Changes are noticed only
 * through the X server.
 */
import {Emitter} from "../events"
import {isRectangle, keepHint, readHint} from "../hint"
import type {Display, Point, Rectangle} from "../types"
import type {XDisplay} from "../x11/display"
import {matching, nearest, xDisplays} from "./displays"

const area = (width: number, height: number): Rectangle => ({x: 0, y: 0, width, height})

const single = (width: number, height: number): Display[] => [
  {id: "0", isPrimary: true, bounds: area(width, height), workArea: area(width, height), scaleFactor: 1},
]

/**
 * Remembered data may have any shape, so the rectangles that placing a window relies on are
 * checked before use.
 */
const isDisplays = (value: unknown): value is Display[] =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every(display => isRectangle(display?.bounds) && isRectangle(display.workArea))

/** The screen of runs without a display. */
const headlessScreen = {width: 1600, height: 1000}

export interface ScreenSources {
  isHeadless(): boolean
  x11(): Promise<XDisplay | undefined>
  /** What the browser knows. Fails while it has no window. */
  fromBrowser(): Promise<Display[]>
  /** Keeps that for the next start, when the first window needs its place before the browser is there. */
  memory(): string
}

export class Screen {
  readonly #changed = new Emitter()
  /**
   * Tells that the X server's events are already heard; one subscription serves all listeners.
   */
  #isFollowed = false

  constructor(private readonly sources: ScreenSources) {}

  /**
   * Adds the listener at once while the subscription is still being set up. A failure there is
   * only logged.
   */
  onDisplaysChanged(listener: () => void) {
    this.#follow().catch(error => console.warn("Changes of displays go unnoticed", error))
    return this.#changed.event(listener)
  }

  async #follow() {
    if (this.#isFollowed) return
    // Set before the first await, so that a second listener added meanwhile does not subscribe
    // again.
    this.#isFollowed = true
    const x = await this.sources.x11()
    const workArea = await x?.atom("_NET_WORKAREA")
    x?.events.event(({name, wid, atom}) => {
      // The root window's work area stands in for the displays: its property is written anew when
      // panels or screens change.
      if (name === "PropertyNotify" && wid === x.root && atom === workArea) this.#changed.emit()
    })
  }

  async displays(): Promise<Display[]> {
    // The functions are taken off their object here, so they must not rely on `this`.
    const {isHeadless, x11, fromBrowser, memory} = this.sources
    if (isHeadless()) return single(headlessScreen.width, headlessScreen.height)
    const x = await x11()
    if (x) return xDisplays(x)
    // A browser that cannot answer counts as one without displays, which leads to the remembered
    // ones.
    const displays = await fromBrowser().catch(() => [])
    if (displays.length) {
      keepHint(memory(), displays)
      return displays
    }
    const remembered = readHint(memory())
    // The first start on this machine: a size that every screen has.
    return isDisplays(remembered) ? remembered : single(1280, 800)
  }

  async primaryDisplay() {
    const displays = await this.displays()
    // The first display steps in when none is marked as primary.
    return displays.find(({isPrimary}) => isPrimary) ?? displays[0]!
  }

  async displayNearest(point: Point) {
    return nearest(await this.displays(), point)
  }

  async displayMatching(bounds: Rectangle) {
    return matching(await this.displays(), bounds)
  }

  /**
   * Divides by the scale factor to match the displays' coordinates: 300 at a factor of 1.5 becomes
   * 200. Without an X server the position is unknown and the origin is answered.
   */
  async pointerPosition(): Promise<Point> {
    const x = await this.sources.x11()
    if (!x) return {x: 0, y: 0}
    const [point, scaleFactor] = await Promise.all([x.pointer(), x.scaleFactor()])
    return {x: Math.round(point.x / scaleFactor), y: Math.round(point.y / scaleFactor)}
  }
}
