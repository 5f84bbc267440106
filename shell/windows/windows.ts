import type {Browser} from "../browser/browser"
import type {Session} from "../browser/connection"
import {Emitter} from "../events"
import type {OpenRequest, PageGoneReason, Rectangle, ShellWindow, WindowOptions, Windows} from "../types"
import {type OpenedTarget, WindowOpener} from "./opener"
import {type PageScripts, PageTarget} from "./pageTarget"
import {BrowserWindow} from "./window"

const goneReasons: Record<string, PageGoneReason> = {
  killed: "killed",
  oom: "out-of-memory",
  "failed to launch": "launch-failed",
}

export interface WindowsOptions {
  pages: string
  scripts: PageScripts
  bridgeAddress(window: ShellWindow): string
  workArea(bounds: Rectangle): Promise<Rectangle>
}

/** All windows of the application, and how they get their place in the browser. */
export class BrowserWindows implements Windows {
  readonly allClosed = new Emitter()
  readonly #windows = new Map<number, BrowserWindow>()
  #lastId = 0
  #browser?: Browser
  #opener?: WindowOpener

  constructor(private readonly options: WindowsOptions) {}

  create(options: WindowOptions): BrowserWindow {
    const window = this.#add(options)
    this.#open(window)
    return window
  }

  all() {
    return [...this.#windows.values()]
  }

  focused() {
    return this.all().find(window => window.isFocused)
  }

  get(id: number) {
    return this.#windows.get(id)
  }

  /** Starts the browser and opens in it all windows that there are. */
  async attach(browser: Browser) {
    const windows = this.all()
    const first = windows[0]
    await browser.start(first?.bounds)
    this.#browser = browser
    const opener = new WindowOpener(
      browser,
      () => this.all().find(window => window.target)?.target,
      (target, openerId, request) => this.#placeChild(target, openerId, request),
    )
    this.#opener = opener
    const {browser: session} = browser.connection
    session.on("Target.detachedFromTarget", ({sessionId}) => this.#reopen(sessionId))
    session.on("Target.targetCrashed", ({targetId, status, errorCode}) =>
      this.#byTarget(targetId)?.pageEnded(goneReasons[status] ?? "crashed", errorCode),
    )
    session.send("Target.setDiscoverTargets", {discover: true, filter: [{type: "page"}]}).catch(() => {})
    if (first && !browser.isHeadless) {
      opener.expectFirst().then(target => this.#attachWindow(first, target))
      windows.shift()
    }
    await opener.attach()
    for (const window of windows) this.#open(window)
  }

  /** The browser is gone; the windows wait for another. */
  detach() {
    this.#opener = undefined
    this.#browser = undefined
    for (const window of this.all()) window.detach()
  }

  #add(options: WindowOptions) {
    const window = new BrowserWindow(++this.#lastId, options, {
      pages: this.options.pages,
      browser: () => this.#session(),
      bridgeAddress: this.options.bridgeAddress,
      workArea: this.options.workArea,
      onDestroyed: closed => {
        this.#windows.delete(closed.id)
        // After the window's own listeners have heard of it.
        queueMicrotask(() => !this.#windows.size && this.allClosed.emit())
      },
    })
    this.#windows.set(window.id, window)
    return window
  }

  #session(): Session {
    if (!this.#browser) throw new Error("The browser does not run")
    return this.#browser.connection.browser
  }

  async #open(window: BrowserWindow) {
    if (!this.#opener) return // `attach` will open it
    try {
      await this.#attachWindow(window, await this.#opener.open(window.bounds))
    } catch (error) {
      if (this.#browser) console.error(error)
    }
  }

  async #attachWindow(window: BrowserWindow, {id, session}: OpenedTarget) {
    const page = new PageTarget(id, session, this.options.pages, this.options.scripts)
    session.on("Page.windowOpen", ({url, windowName, windowFeatures}) =>
      this.#opener?.noteRequest(id, {url, frameName: windowName, features: windowFeatures.join(",")}),
    )
    await window.attach(page)
  }

  #placeChild(target: OpenedTarget, openerId: string | undefined, request: OpenRequest) {
    const opener = openerId ? this.#byTarget(openerId) : undefined
    const options = opener?.decideOnChild(request)
    if (!options) {
      this.#session()
        .send("Target.closeTarget", {targetId: target.id})
        .catch(() => {})
      return
    }
    const child = this.#add(options)
    this.#attachWindow(child, target).catch(error => console.error(error))
    opener!.childOpened.emit(child, request)
  }

  /** A page that hangs is closed by the browser without asking; only the host closes windows. */
  #reopen(sessionId: string) {
    const window = this.all().find(({target}) => target?.session.id === sessionId)
    if (!window) return
    window.detach()
    this.#open(window)
    window.pageEnded("killed", 0)
  }

  #byTarget(targetId: string) {
    return this.all().find(window => window.targetId === targetId)
  }
}
