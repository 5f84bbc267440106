import {basename, join} from "node:path"
import type {ShellApplication} from "../application/application"
import {
  type DisplayVariables,
  readDisplayVariables,
  setDisplayVariables,
} from "../application/display-variables"
import type {PageBridge} from "../bridge/bridge"
import {isRectangle, keepHint, readHint} from "../hint"
import type {Display} from "../types"
import type {BrowserWindows} from "../windows/windows"
import {XDisplay} from "../x11/display"
import {Browser, type BrowserOptions, type FirstWindow, normalEnd} from "./browser"
import {findBrowser, missingBrowser, snapFolder} from "./find-browser.mjs"
import {HelperPage} from "./helper-page"
import {ProcessMeter} from "./processes"

/** Pauses before the next attempts to start the browser again, in milliseconds; the last one repeats. */
const pauses = [0, 1000, 5000, 15_000]
/** After this time, in milliseconds, a browser counts as healthy again. */
const longLife = 60_000
/** How often the first browser is tried before the application gives up. */
const firstAttempts = 3

/** Keeps one browser running for as long as the application does. */
export class BrowserControl {
  #browser?: Browser
  /** A browser that starts while the host still loads. */
  #early?: Browser
  #helper?: HelperPage
  #isStopping = false
  #losses = 0
  /** Where the user started the application last. */
  #latestDisplay = readDisplayVariables()
  /** Ends the pause before the next attempt. */
  #goOn = () => {}
  readonly #meter = new ProcessMeter()

  /** @param blankPage address of the empty page that the helper shows */
  constructor(
    private readonly app: () => ShellApplication,
    private readonly windows: BrowserWindows,
    private readonly bridge: PageBridge,
    private readonly blankPage: string,
  ) {}

  get isHeadless() {
    return this.#arguments().some(argument => argument.startsWith("--headless"))
  }

  get helper(): HelperPage {
    if (!this.#browser) throw new Error("The browser does not run")
    this.#helper ??= new HelperPage(this.#browser, this.blankPage)
    return this.#helper
  }

  /** Development runs may add arguments, for tests that attach to the windows. */
  #arguments() {
    if (this.app().isPackaged) return []
    return (process.env.FOLIVANT_BROWSER_ARGUMENTS ?? "").split(" ").filter(Boolean)
  }

  /** What every browser of ours is started with. */
  programOptions(): Omit<BrowserOptions, "profile" | "extraArguments"> {
    const program = findBrowser()
    if (!program) throw new Error(missingBrowser)
    const {name, locale} = this.app()
    return {program, name, locale, blankPage: this.blankPage}
  }

  get #hasDisplay() {
    const isThere = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
    return this.isHeadless || Boolean(isThere)
  }

  /**
   * Starts the browser with a window where the first one was last time. The host takes it over when it is
   * ready; without this, each would wait for the other.
   */
  startEarly() {
    if (this.isHeadless || !this.#hasDisplay || !findBrowser()) return
    const place = this.#readFirstWindow()
    if (!place) return
    this.#early = this.#createBrowser()
    this.#early.start(place).catch(() => {}) // `start` will say so
  }

  async start() {
    const {name} = this.app()
    if (!this.#hasDisplay)
      throw new Error(`${name} needs a display: start it from a desktop session, or set DISPLAY.`)
    await this.bridge.start()
    for (let attempt = 1; ; attempt++) {
      try {
        return await this.#run()
      } catch (error) {
        if (this.#isStopping || attempt === firstAttempts || !findBrowser()) throw await this.#explain(error)
        this.#release()
      }
    }
  }

  /** Says in one line what keeps the browser from starting, where that can be found out. */
  async #explain(error: unknown) {
    const {DISPLAY, FOLIVANT_BROWSER} = process.env
    const canReachDisplay = () =>
      XDisplay.connect().then(
        () => true,
        () => false,
      )
    if (process.platform === "linux" && DISPLAY && !this.isHeadless && !(await canReachDisplay()))
      return new Error(`${this.app().name} can't reach the display that DISPLAY names: ${DISPLAY}`)
    if (!FOLIVANT_BROWSER || !findBrowser()) return error
    const reason = error instanceof Error ? error.message : String(error)
    return new Error(
      `${FOLIVANT_BROWSER}, which FOLIVANT_BROWSER names, doesn't start as a browser: ${reason}`,
    )
  }

  async stop() {
    this.#isStopping = true
    this.windows.detach()
    this.bridge.deafen()
    await Promise.all([this.#browser?.stop(), this.#early?.stop()])
    this.bridge.stop()
  }

  async displays(): Promise<Display[]> {
    const {screenInfos} = await this.helper.send("Emulation.getScreenInfos")
    return screenInfos.map(({id, isPrimary, devicePixelRatio, ...screen}) => ({
      id,
      isPrimary,
      scaleFactor: devicePixelRatio,
      bounds: {x: screen.left, y: screen.top, width: screen.width, height: screen.height},
      workArea: {
        x: screen.availLeft,
        y: screen.availTop,
        width: screen.availWidth,
        height: screen.availHeight,
      },
    }))
  }

  async processes() {
    return this.#browser ? this.#meter.measure(this.#browser.connection.browser) : []
  }

  get #profile() {
    const {sessionFolder} = this.app()
    const program = findBrowser()
    const snap = program && snapFolder(program)
    return join(snap ? join(snap, basename(sessionFolder)) : sessionFolder, "browser")
  }

  #createBrowser() {
    return new Browser({...this.programOptions(), profile: this.#profile, extraArguments: this.#arguments()})
  }

  get #firstWindowFile() {
    return join(this.#profile, "first-window.json")
  }

  #readFirstWindow(): FirstWindow | undefined {
    const place = readHint(this.#firstWindowFile)
    return isRectangle(place) ? place : undefined
  }

  async #run() {
    const browser = this.#early ?? this.#createBrowser()
    this.#early = undefined
    this.#browser = browser
    const [first] = this.windows.all()
    const firstWindow: FirstWindow | undefined = first && {
      ...first.bounds,
      background: first.options.background,
    }
    try {
      await this.windows.attach(browser)
    } catch (error) {
      const end = await browser.stop()
      throw new Error(`${(error as Error).message} (${end})`)
    }
    if (firstWindow) keepHint(this.#firstWindowFile, firstWindow)
    const startedAt = Date.now()
    browser.lost.event(reason => {
      if (Date.now() - startedAt > longLife) this.#losses = 0
      this.#recover(reason)
    })
  }

  #release() {
    this.#browser = undefined
    this.#helper = undefined
    this.windows.detach()
  }

  /** When the display with the windows is gone, they come back on this one, to which the user has moved. */
  offerDisplay(variables: DisplayVariables) {
    if (!variables.DISPLAY && !variables.WAYLAND_DISPLAY) return
    this.#latestDisplay = variables
    this.#losses = 0
    this.#goOn()
  }

  async #pause() {
    const duration = pauses[Math.min(this.#losses++, pauses.length - 1)]
    let timer: NodeJS.Timeout | undefined
    await new Promise<void>(resolve => {
      this.#goOn = resolve
      timer = setTimeout(resolve, duration)
    })
    clearTimeout(timer)
  }

  /** The host keeps the user's texts, so it goes on and tries until there are windows again. */
  async #recover(reason: string) {
    const app = this.app()
    // Without windows it ends by itself, which concerns nobody.
    const hadWindows = this.windows.all().length > 0
    this.#release()
    // Except on a Mac, where only the user ends it then.
    if (process.platform === "darwin" && !hadWindows && reason === normalEnd) return app.quit()
    if (hadWindows) app.browserLost.emit({reason})
    for (let attempt = 1; !this.#isStopping; attempt++) {
      await this.#pause()
      if (attempt > 1) setDisplayVariables(this.#latestDisplay)
      try {
        await this.#run()
        if (hadWindows) app.browserRestarted.emit()
        return
      } catch (error) {
        console.error(error)
        this.#release()
      }
    }
  }
}
