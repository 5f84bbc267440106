import type {Session} from "../browser/connection"
import type {Rectangle, Size} from "../types"
import type {WindowEvents} from "./window-events"

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen"

/** Where a window lies and in which state; the last known values are there at once. */
export class WindowPlace {
  state: WindowState = "normal"

  constructor(
    public bounds: Rectangle,
    public minimumSize: Size,
    private readonly emitters: WindowEvents["emitters"],
  ) {}

  /** Takes the new bounds and answers them; the window follows with `apply`. */
  change(bounds: Partial<Rectangle>): Rectangle {
    const next = {...this.bounds, ...bounds}
    next.width = Math.max(next.width, this.minimumSize.width)
    next.height = Math.max(next.height, this.minimumSize.height)
    this.bounds = next
    return next
  }

  /** @param bounds what was asked for: until then, the window may still tell of where it was before */
  async apply(browser: Session, windowId: number, {x: left, y: top, width, height}: Rectangle) {
    if (this.state !== "normal")
      await browser.send("Browser.setWindowBounds", {windowId, bounds: {windowState: "normal"}})
    await browser.send("Browser.setWindowBounds", {windowId, bounds: {left, top, width, height}})
  }

  async applyState(browser: Session, windowId: number, windowState: WindowState) {
    // The browser goes from one special state to another only by way of the normal one.
    if (windowState !== "normal" && this.state !== "normal" && this.state !== windowState)
      await browser.send("Browser.setWindowBounds", {windowId, bounds: {windowState: "normal"}})
    await browser.send("Browser.setWindowBounds", {windowId, bounds: {windowState}})
    await this.refresh(browser, windowId)
  }

  /** Reads the true values and tells what changed. */
  async refresh(browser: Session, windowId: number) {
    const {bounds} = await browser.send("Browser.getWindowBounds", {windowId})
    const {left: x = 0, top: y = 0, width = 0, height = 0, windowState = "normal"} = bounds
    const [oldState, old] = [this.state, this.bounds]
    this.state = windowState
    if (windowState !== "minimized") {
      this.bounds = {x, y, width, height}
      if (old.x !== x || old.y !== y) this.emitters.moved.emit()
      if (old.width !== width || old.height !== height) this.emitters.resized.emit()
    }
    if (oldState !== windowState) this.#tellState(oldState, windowState)
  }

  #tellState(from: WindowState, to: WindowState) {
    if (from === "fullscreen") this.emitters.fullScreenChanged.emit(false)
    if (from === "minimized" || (from === "maximized" && to === "normal")) this.emitters.restored.emit()
    if (to === "minimized") this.emitters.minimised.emit()
    if (to === "maximized") this.emitters.maximised.emit()
    if (to === "fullscreen") this.emitters.fullScreenChanged.emit(true)
  }
}
