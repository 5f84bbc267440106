import type {Browser} from "../browser/browser"
import type {Session} from "../browser/connection"
import {type Deferred, defer} from "../deferred"
import type {OpenRequest, Rectangle} from "../types"

export interface OpenedTarget {
  id: string
  session: Session
}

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
  /** Windows that pages have asked for and that will attach, in this order. */
  readonly #requests = new Map<string, OpenRequest[]>()
  #lastName = 0

  /**
   * @param findOpener answers a page that can open a window for us
   * @param onOpenedByPage hears of windows that the shell did not order
   */
  constructor(
    private readonly browser: Browser,
    private readonly findOpener: () => OpenedTarget | undefined,
    private readonly onOpenedByPage: (
      target: OpenedTarget,
      openerId: string | undefined,
      request: OpenRequest,
    ) => void,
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
      this.#sort({id: targetInfo.targetId, session}, targetInfo.openerId)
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

  open(bounds: Rectangle): Promise<OpenedTarget> {
    const opened = this.#queue.then(() => this.#openNow(bounds))
    this.#queue = opened.catch(() => {})
    return opened
  }

  /** A page's own request for a window; the window itself follows. */
  noteRequest(openerId: string, request: OpenRequest) {
    this.#requests.set(openerId, [...(this.#requests.get(openerId) ?? []), request])
  }

  async #openNow(bounds: Rectangle) {
    this.#expected = defer()
    const {promise} = this.#expected
    const {x, y, width, height} = bounds
    if (this.browser.isHeadless) {
      await this.browser.connection.browser.send("Target.createTarget", {
        ...{url: "about:blank", newWindow: true, left: x, top: y, width, height},
      })
      return promise
    }
    const opener = this.findOpener()
    if (!opener || !(await this.#openFrom(opener, bounds))) this.browser.openWindow()
    return promise
  }

  /** A page opens a window at its final place and at once; the program itself does neither. */
  async #openFrom({id, session}: OpenedTarget, {x, y, width, height}: Rectangle): Promise<boolean> {
    const name = `shell-window-${++this.#lastName}`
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

  #sort(target: OpenedTarget, openerId?: string) {
    const request = openerId ? this.#requests.get(openerId)?.shift() : undefined
    const isOurs = !openerId || request?.frameName.startsWith("shell-window-")
    if (isOurs && this.#expected) {
      this.#expected.resolve(target)
      this.#expected = undefined
    } else {
      this.onOpenedByPage(target, openerId, request ?? {url: "", frameName: "", features: ""})
    }
  }
}
