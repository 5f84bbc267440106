import {type ChildProcess, spawn} from "node:child_process"
import {mkdtemp, readFile, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {type BrowserContext, chromium, type Page} from "playwright-core"
import {declinePolicy} from "../packages/core/channels/privacy"
import {allParts, buildStale, outputFolder} from "../scripts/build.mjs"
import {endWithRun} from "../scripts/temporary-folder.mjs"
import {afterUse} from "./clean-up"
import {collectReports} from "./page-reports"

declare const desktopBridge: {invoke(channel: string): Promise<void>}

const userDataFolder = "settings/Folivant-dev"
/** Where the browser tells on which port tests reach it. */
const portFile = `${userDataFolder}/browser/DevToolsActivePort`

export interface ApplicationSettings {
  /** What the user gives on the command line. */
  args?: string[]
  /** True shows real windows on the display that DISPLAY names. */
  isHeaded?: boolean
  /** More environment variables, such as LANG. */
  environment?: Record<string, string>
  /** The home folder of an earlier run, to start again with its data. By default a new one, removed by `stop`. */
  home?: string
}

/** The built application as a user runs it, with a home folder of its own. */
export class RunningApplication {
  /** Everything that the host has printed. */
  output = ""
  /** When its process was started. */
  readonly startedAt = Date.now()

  constructor(
    readonly process: ChildProcess,
    /** Documents, settings and all other data of this run lie below it. */
    readonly home: string,
    private readonly ownsHome: boolean,
  ) {
    for (const stream of [process.stdout!, process.stderr!])
      stream.setEncoding("utf8").on("data", text => (this.output += text))
  }

  context!: BrowserContext

  get userData() {
    return join(this.home, userDataFolder)
  }

  /** Reaches the browser that runs now. To be called again after a page or the browser has crashed. */
  async connect() {
    const readPort = () => readFile(join(this.home, portFile), "utf8").catch(() => "")
    const browser = await this.until(async () => {
      const port = (await readPort()).split("\n")[0]
      if (!port) return undefined
      return chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined)
    })
    this.context = browser.contexts()[0]!
    // The shell answers the question whether a window may close; without a listener the test's side would.
    this.context.on("dialog", () => {})
    await collectReports(this.context)
  }

  /**
   * Waits for a page, given a part of its address, after one or the whole browser has crashed. Connections from
   * before, or made too early, don't see it.
   */
  pageAfterCrash = (address: string) =>
    this.until(async () => {
      await this.connect()
      return this.pages().find(page => page.url().includes(address))
    })

  /** The pages of all open windows, dialogs too. */
  pages(): Page[] {
    return this.context.pages()
  }

  /** Waits for a window whose page's address holds a text, such as "app/index.html" or "dialog.html". */
  async page(address: string): Promise<Page> {
    return this.until(() => this.pages().find(page => page.url().includes(address)))
  }

  /** Presses a button of a dialog in a window of its own, which closes with it. */
  async answerDialog(name: string | RegExp) {
    const dialog = await this.page("dialog.html")
    const closed = dialog.waitForEvent("close")
    // The window may be gone before the browser has told of the click.
    await Promise.any([closed, dialog.getByRole("button", {name, exact: true}).click()])
    await closed
  }

  /** Waits until something is true and answers it. */
  async until<Value>(
    look: () => Value | undefined | false | Promise<Value | undefined | false>,
  ): Promise<Value> {
    for (const end = Date.now() + 40_000; Date.now() < end; await sleep(20)) {
      const value = await look()
      if (value) return value
    }
    throw new Error(`Waited in vain for: ${look}\nThe host has printed:\n${this.output}`)
  }

  /**
   * Asks it to end as the desktop does at log-out. On Windows a signal ends a process at once, with all that isn't saved:
   * there a window asks, as it does for a user who declines the licence.
   */
  askToEnd() {
    if (process.platform !== "win32") this.process.kill("SIGTERM")
    else
      this.context
        ?.pages()
        .find(page => page.url().includes("index.html"))
        ?.evaluate(channel => void desktopBridge.invoke(channel), declinePolicy.name)
        .catch(() => {})
  }

  /** Asks it to end, and ends it by force when it has not done so after so many milliseconds. */
  async stop(patience = 5000) {
    const {process} = this
    if (process.exitCode === null && process.signalCode === null) {
      const ended = new Promise(resolve => process.once("exit", resolve))
      this.askToEnd()
      const timer = setTimeout(() => process.kill("SIGKILL"), patience)
      await ended
      clearTimeout(timer)
    }
    if (this.ownsHome) await rm(this.home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
  }
}

/** Builds what is stale, starts the application and waits for its first window. A test's application ends with the test. */
export async function startApplication(settings: ApplicationSettings = {}): Promise<RunningApplication> {
  // The browser writes it anew; an old one would lead astray.
  if (settings.home) await rm(join(settings.home, portFile), {force: true})
  const application = await spawnApplication(settings)
  await application.connect()
  await application.page("index.html")
  return application
}

/** Starts the host alone: for starts that end by themselves. */
export async function spawnApplication(settings: ApplicationSettings = {}): Promise<RunningApplication> {
  const {args = [], isHeaded = false, environment = {}} = settings
  await buildStale(environment.FOLIVANT_APP_PAGE ? allParts : undefined)
  const home = settings.home ?? (await mkdtemp(join(tmpdir(), "folivant-home-")))
  const browserArguments = ["--remote-debugging-port=0", ...(isHeaded ? [] : ["--headless"])].join(" ")
  const child = spawn(process.execPath, [join(outputFolder, "host/main.cjs"), ...args], {
    env: {
      ...process.env,
      HOME: home,
      USERPROFILE: home,
      XDG_CONFIG_HOME: join(home, "settings"),
      APPDATA: join(home, "settings"),
      FOLIVANT_BROWSER_ARGUMENTS: browserArguments,
      ...environment,
    },
    stdio: ["ignore", "pipe", "pipe"],
  })
  endWithRun(child)
  const application = new RunningApplication(child, home, !settings.home)
  afterUse(() => application.stop())
  return application
}
