import {join} from "node:path"
import type {ShellApplication} from "../application/application"
import type {PageBridge} from "../bridge/bridge"
import type {BrowserWindows} from "../windows/windows"
import {Browser} from "./browser"
import {findBrowser, missingBrowser} from "./findBrowser.mjs"

/** A browser that dies sooner than this after its start would die again. */
const shortLife = 5000

/** Keeps one browser running for as long as the application does. */
export class BrowserControl {
  #browser?: Browser

  constructor(
    private readonly app: () => ShellApplication,
    private readonly windows: BrowserWindows,
    private readonly bridge: PageBridge,
  ) {}

  get isHeadless() {
    return this.#arguments().some(argument => argument.startsWith("--headless"))
  }

  get running() {
    return this.#browser
  }

  /** Development runs may add arguments, for tests that attach to the windows. */
  #arguments() {
    if (this.app().isPackaged) return []
    return (process.env.FOLIVANT_BROWSER_ARGUMENTS ?? "").split(" ").filter(Boolean)
  }

  async start() {
    await this.bridge.start()
    await this.#run()
  }

  async stop() {
    this.windows.detach()
    this.bridge.stop()
    await this.#browser?.stop()
  }

  async #run() {
    const app = this.app()
    const program = findBrowser()
    if (!program) throw new Error(missingBrowser)
    const browser = new Browser({
      program,
      profile: join(app.folders.userData, "browser"),
      name: app.name,
      locale: app.locale,
      extraArguments: this.#arguments(),
    })
    if (
      process.platform === "linux" &&
      !browser.isHeadless &&
      !process.env.DISPLAY &&
      !process.env.WAYLAND_DISPLAY
    )
      throw new Error("Folivant needs a display: start it from a desktop session, or set DISPLAY.")
    this.#browser = browser
    const startedAt = Date.now()
    browser.lost.event(reason => this.#recover(reason, Date.now() - startedAt > shortLife))
    await this.windows.attach(browser)
  }

  async #recover(reason: string, mayRestart: boolean) {
    const app = this.app()
    this.windows.detach()
    app.browserLost.emit({reason})
    if (!mayRestart) return
    await this.#run()
    app.browserRestarted.emit()
  }
}
