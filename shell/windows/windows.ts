import {setTimeout as sleep} from "node:timers/promises"
import type {Protocol} from "devtools-protocol"
import type {Browser} from "../browser/browser"
import type {Session} from "../browser/connection"
import {Emitter} from "../events"
import type {OpenRequest, PageGoneReason, Rectangle, ShellWindow, WindowOptions, Windows} from "../types"
import type {XWindowFinder} from "../x11/window-hints"
import {lockDocuments} from "./document-lock"
import {type OpenedTarget, WindowOpener} from "./opener"
import {type PageScripts, PageTarget} from "./page-target"
import {BrowserWindow} from "./window"

type Permission = Protocol.Browser.PermissionType

/** Milliseconds in which the host can settle a window without the user. */
const timeToClose = 500

const goneReasons: Record<string, PageGoneReason> = {
  killed: "killed",
  oom: "out-of-memory",
  "failed to launch": "launch-failed",
}

interface WindowsOptions {
  pages: string
  icon?: string
  scripts: PageScripts
  bridgeAddress(window: ShellWindow): string
  workArea(bounds: Rectangle): Promise<Rectangle>
  /** Where there is an X server. */
  xWindows(): Promise<XWindowFinder | undefined>
}

/** All windows of the application, and how they get their place in the browser. */
export class BrowserWindows implements Windows {
  readonly allClosed = new Emitter()
  /** The user has clicked the browser's icon in the Dock. */
  readonly activated = new Emitter()
  readonly #windows = new Map<number, BrowserWindow>()
  #lastId = 0
  #browser?: Browser
  #opener?: WindowOpener
  #xWindows?: XWindowFinder

  constructor(private readonly options: WindowsOptions) {}

  /** @param isInternal for the shell's own windows, of which the host knows nothing */
  create(options: WindowOptions, {isInternal = false} = {}): BrowserWindow {
    const window = this.#add(options, isInternal)
    this.#open(window)
    return window
  }

  all() {
    return this.#everyWindow().filter(({isInternal}) => !isInternal)
  }

  #everyWindow() {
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
    const windows = this.#everyWindow()
    const first = windows[0]
    this.#xWindows = browser.isHeadless ? undefined : await this.options.xWindows()
    if (first) this.#dress(first)
    await browser.start(first?.bounds)
    this.#browser = browser
    const opener = new WindowOpener(
      browser,
      () => this.#everyWindow().find(window => window.answeringTarget)?.answeringTarget,
      () => this.activated.emit(),
    )
    this.#opener = opener
    const {browser: session} = browser.connection
    session.on("Target.detachedFromTarget", ({sessionId}) => void this.#closedUnasked(sessionId))
    // Only our own pages ever run in it, and they act on the user's keys and clicks.
    const permissions: Permission[] = ["clipboardReadWrite", "clipboardSanitizedWrite", "notifications"]
    session.send("Browser.grantPermissions", {permissions}).catch(error => this.#report(error))
    session.on("Target.targetCrashed", ({targetId, status, errorCode}) =>
      this.#byTarget(targetId)?.pageEnded(goneReasons[status] ?? "crashed", errorCode),
    )
    session.send("Target.setDiscoverTargets", {discover: true, filter: [{type: "page"}]}).catch(() => {})
    if (first && browser.opensWindow) {
      this.#place(first, opener.expectFirst())
      windows.shift()
    }
    await lockDocuments(session, this.options.pages, (frameId, url) => this.#followRefused(frameId, url))
    await opener.attach()
    for (const window of windows) this.#open(window)
  }

  /** The browser is gone; the windows wait for another. */
  detach() {
    this.#opener = undefined
    this.#browser = undefined
    for (const window of this.#everyWindow()) window.detach()
  }

  #add(options: WindowOptions, isInternal = false) {
    const window = new BrowserWindow(++this.#lastId, options, isInternal, {
      pages: this.options.pages,
      icon: this.options.icon,
      browser: () => this.#session(),
      bridgeAddress: this.options.bridgeAddress,
      workArea: this.options.workArea,
      closeTarget: targetId => void this.#closeTarget(targetId),
      onDestroyed: closed => {
        this.#windows.delete(closed.id)
        // After the window's own listeners have heard of it.
        if (!isInternal) queueMicrotask(() => !this.all().length && this.allClosed.emit())
      },
    })
    this.#windows.set(window.id, window)
    return window
  }

  async #closeTarget(targetId: string) {
    // The browser ends with its last window, so one that is on its way comes first.
    const hasOthers = this.#everyWindow().some(({target}) => target && target.id !== targetId)
    if (!hasOthers) await this.#opener?.whenIdle()
    await this.#browser?.connection.browser.send("Target.closeTarget", {targetId}).catch(() => {})
  }

  /** When the browser is gone, whoever starts the next one says so, and that gets the windows. */
  #report(error: unknown) {
    if (this.#browser && !this.#browser.connection.isClosed) console.error(error)
  }

  #session(): Session {
    if (!this.#browser) throw new Error("The browser does not run")
    return this.#browser.connection.browser
  }

  async #open(window: BrowserWindow) {
    if (!this.#opener) return // `attach` will open it
    await this.#place(
      window,
      this.#opener.open(window.bounds, () => this.#dress(window)),
    )
  }

  async #place(window: BrowserWindow, opened: Promise<OpenedTarget>) {
    try {
      await this.#attachWindow(window, await opened)
    } catch (error) {
      this.#report(error)
    }
  }

  async #attachWindow(window: BrowserWindow, {id, session}: OpenedTarget) {
    const page = new PageTarget(id, session, this.options.scripts)
    session.on("Page.windowOpen", ({url, windowName, windowFeatures}) => {
      const request = {url, frameName: windowName, features: windowFeatures.join(",")}
      this.#opener?.noteRequest(id, request, () => this.#expectChild(window, request))
    })
    await window.attach(page)
  }

  /** Decides on a window that a page opens, while it is on its way. */
  #expectChild(opener: BrowserWindow, request: OpenRequest): (target: OpenedTarget) => void {
    const options = opener.decideOnChild(request)
    if (!options) {
      this.#xWindows?.next({options: {title: "", bounds: opener.bounds, visible: false}})
      return target => this.#opener?.refuse(target)
    }
    const child = this.#add(options)
    child.isChild = true
    this.#dress(child)
    return target => {
      this.#attachWindow(child, target).catch(error => this.#report(error))
      opener.emitters.childWindow.emit(child, request)
    }
  }

  /** Tells the window manager about a window that is about to appear. */
  #dress(window: BrowserWindow) {
    const {parent} = window.options
    window.xWindow = Promise.resolve(parent && this.get(parent.id)?.xWindow).then(parentWindow =>
      this.#xWindows?.next({options: window.options, parent: parentWindow}),
    )
  }

  /**
   * Somebody has closed a window whose page hangs or has crashed: the browser doesn't ask it. The host, which does what
   * it can without the page, may still want the window.
   */
  async #closedUnasked(sessionId: string) {
    const window = this.#everyWindow().find(({target}) => target?.session.id === sessionId)
    if (!window) return
    if (window.isChild) return window.destroy() // by the page that opened it, which alone can fill it
    window.detach()
    window.pageEnded("clean-exit", 0)
    window.close()
    // Most often it has nothing to ask: the window must not flash up for that.
    await sleep(timeToClose)
    if (window.isDestroyed || window.target) return
    this.#open(window)
    window.pageEnded("killed", 0)
  }

  /** The browser opens windows of its own for links in PDF files, and doesn't say from where. */
  async #followRefused(frameId: string, url: string) {
    const window = this.#byTarget(frameId)
    if (window) return window.follow(url)
    const target = await this.#session()
      .send("Target.getTargetInfo", {targetId: frameId})
      .catch(() => undefined) // a frame of a page
    if (target?.targetInfo.type !== "page" || target.targetInfo.openerId) return
    const front = this.focused() ?? this.all()[0]
    front?.follow(url)
  }

  #byTarget(targetId: string) {
    return this.#everyWindow().find(window => window.targetId === targetId)
  }
}
