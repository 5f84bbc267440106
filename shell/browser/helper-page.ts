import {Emitter} from "../events"
import type {Browser} from "./browser"
import type {Session} from "./connection"

/** An invisible page that lends the shell what only pages have: the clipboard, and notifications. */
export class HelperPage {
  /** What the page tells by calling `tellShell`. */
  readonly messages = new Emitter<[text: string]>()
  #session?: Promise<Session>

  constructor(
    private readonly browser: Browser,
    private readonly url: string,
  ) {}

  /** Fails while there is no window: the browser makes such pages only beside another one. */
  send: Session["send"] = async (method, ...parameters) => {
    this.#session ??= this.#open().catch(error => {
      this.#session = undefined // a later call may find a window
      throw error
    })
    return (await this.#session).send(method, ...parameters)
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    const {result, exceptionDetails} = await this.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as Value
  }

  async #open() {
    const {browser} = this.browser.connection
    const {targetId} = await browser.send("Target.createTarget", {url: this.url, hidden: true})
    const {sessionId} = await browser.send("Target.attachToTarget", {targetId, flatten: true})
    const session = this.browser.connection.session(sessionId)
    browser.on("Target.detachedFromTarget", detached => {
      if (detached.sessionId === sessionId) this.#session = undefined
    })
    // The clipboard serves the page that has the focus.
    await session.send("Emulation.setFocusEmulationEnabled", {enabled: true})
    await session.send("Runtime.enable") // bindings need it
    await session.send("Runtime.addBinding", {name: "tellShell"})
    session.on("Runtime.bindingCalled", ({payload}) => this.messages.emit(payload))
    await this.#untilLoaded(session)
    return session
  }

  async #untilLoaded(session: Session) {
    const loaded = new Promise<void>(resolve => session.on("Page.loadEventFired", () => resolve()))
    await session.send("Page.enable")
    const {result} = await session.send("Runtime.evaluate", {
      expression: `document.readyState === "complete" && location.href !== "about:blank"`,
    })
    if (!result.value) await loaded
  }
}
