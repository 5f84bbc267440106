import type {Protocol} from "devtools-protocol"
import type {Browser} from "../browser/browser"
import type {Session} from "../browser/connection"
import {type Deferred, defer} from "../deferred"
import type {OpenRequest, Rectangle} from "../types"

export interface OpenedTarget {
  id: string
  session: Session
}

/** Begins the names of windows that pages open for the shell. */
const namePrefix = "shell-window-"
/** How long a page may take to open a window for the shell before another way is taken. */
const patience = 1000

/**
 * Gets new windows from the browser, one after the other, and tells windows that the shell ordered from
 * those that pages open by themselves.
 */
export class WindowOpener {
  /** The window that is on its way, if any. */
  #expected?: Deferred<OpenedTarget>
  #queue: Promise<unknown> = Promise.resolve()
  /** What will attach to each page as the windows that it asked for, in this order. */
  readonly #requests = new Map<string, (((target: OpenedTarget) => void) | undefined)[]>()
  #lastName = 0

  /**
   * @param findOpener answers a page that can open a window for us
   * @param onActivated hears that the user calls for the application: a browser without a window then opens one of
   * its own, as it does on a Mac when its icon in the Dock is clicked
   */
  constructor(
    private readonly browser: Browser,
    private readonly findOpener: () => OpenedTarget | undefined,
    private readonly onActivated: () => void,
  ) {}

  /** Must run before the browser may open windows. */
  async attach() {
    const {browser} = this.browser.connection
    browser.on("Target.attachedToTarget", ({targetInfo, sessionId}) => {
      const session = this.browser.connection.session(sessionId)
      if (targetInfo.type !== "page") {
        session.send("Runtime.runIfWaitingForDebugger").catch(() => {})
        return
      }
      this.#sort({id: targetInfo.targetId, session}, targetInfo)
    })
    await browser.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    })
  }

  /** The window that the browser's own start opens. */
  expectFirst(): Promise<OpenedTarget> {
    this.#expected = defer()
    const {promise} = this.#expected
    this.#queue = promise.catch(() => {})
    return promise
  }

  /** @param onTurn runs when the windows before this one are there */
  open(bounds: Rectangle, onTurn: () => void): Promise<OpenedTarget> {
    const opened = this.#queue.then(() => {
      onTurn()
      return this.#openNow(bounds)
    })
    this.#queue = opened.catch(() => {})
    return opened
  }

  /**
   * Hears of each window that a page asks for, before the window comes.
   * @param place takes the window when it is there; not asked for windows that the shell itself ordered
   */
  noteRequest(openerId: string, {frameName}: OpenRequest, place: () => (target: OpenedTarget) => void) {
    const isOurs = frameName.startsWith(namePrefix)
    this.#requests.set(openerId, [...(this.#requests.get(openerId) ?? []), isOurs ? undefined : place()])
  }

  async #openNow(bounds: Rectangle) {
    this.#expected = defer()
    const {promise} = this.#expected
    const {x, y, width, height} = bounds
    if (this.browser.isHeadless) {
      await this.browser.connection.browser.send("Target.createTarget", {
        url: "about:blank",
        newWindow: true,
        left: x,
        top: y,
        width,
        height,
      })
      return promise
    }
    const opener = this.findOpener()
    if (!opener || !(await this.#openFrom(opener, bounds))) this.browser.openWindow()
    return promise
  }

  /** A page opens a window at its final place and at once; the program itself does neither. */
  async #openFrom({id, session}: OpenedTarget, {x, y, width, height}: Rectangle): Promise<boolean> {
    const name = `${namePrefix}${++this.#lastName}`
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`
    const work = async () => {
      // A world without the page's own changes to window.open.
      const {executionContextId} = await session.send("Page.createIsolatedWorld", {
        frameId: id,
        worldName: "opener",
      })
      await session.send("Runtime.evaluate", {
        expression: `open("about:blank", "${name}", "${features}"), 0`,
        contextId: executionContextId,
        userGesture: true,
      })
      return true
    }
    const timeout = new Promise<boolean>(resolve => setTimeout(resolve, patience, false))
    return Promise.race([work().catch(() => false), timeout])
  }

  #sort(target: OpenedTarget, {openerId, url}: Protocol.Target.TargetInfo) {
    const place = openerId ? this.#requests.get(openerId)?.shift() : undefined
    if (place) return place(target)
    if (this.#expected) {
      this.#expected.resolve(target)
      this.#expected = undefined
    } else {
      // Nobody waits for it: a page that hung has come back to an old order, or the browser opened it.
      this.refuse(target)
      if (!openerId && url !== "about:blank") this.onActivated()
    }
  }

  /** Resolves when the windows ordered so far are there. */
  whenIdle() {
    return this.#queue
  }

  refuse({id, session}: OpenedTarget) {
    // Its opener may share its process, and would wait with it for ever.
    session.send("Runtime.runIfWaitingForDebugger").catch(() => {})
    this.browser.connection.browser.send("Target.closeTarget", {targetId: id}).catch(() => {})
  }
}
