import {type ChildProcess, execFile, spawn} from "node:child_process"
import {mkdirSync} from "node:fs"
import type {Readable, Writable} from "node:stream"
import {promisify} from "node:util"
import {defer} from "../deferred"
import {Emitter} from "../events"
import type {Rectangle} from "../types"
import {Connection} from "./connection"
import {endOrphan} from "./orphan"
import {writePreferences} from "./preferences"

/** The window that comes with the browser's own start. */
export interface FirstWindow extends Rectangle {
  /** Its colour until its page has painted, as "#rrggbb". */
  background?: string
}

export interface BrowserOptions {
  program: string
  profile: string
  /** Address of the empty page that windows show before their own. */
  blankPage: string
  /** Name of the application, as the desktop groups its windows. */
  name: string
  locale: string
  /** More arguments, such as "--headless". */
  extraArguments: string[]
}

/** The reason of a browser's end that somebody has asked it for. */
export const normalEnd = "exit code 0"

/**
 * What completes a locale that knows no letters but English ones, as where the user's isn't installed: browsers read the
 * names of files by it, and couldn't hand over those with others.
 */
async function completeLocale(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== "linux") return {}
  const letters = await promisify(execFile)("locale", ["charmap"]).catch(() => undefined)
  return letters?.stdout.trim() === "UTF-8" ? {} : {LC_ALL: "C.UTF-8"}
}

/** Only under X11 can windows be placed, kept on top or go without a frame. */
function displayArguments() {
  if (process.platform !== "linux") return []
  const {DISPLAY, WAYLAND_DISPLAY} = process.env
  if (DISPLAY) return ["--ozone-platform=x11"]
  return WAYLAND_DISPLAY ? ["--ozone-platform=wayland"] : []
}

const isDark = (color = "") => /^#[0-7]/.test(color)

/** One run of the browser program. A new object is made for each. */
export class Browser {
  readonly isHeadless: boolean
  readonly lost = new Emitter<[reason: string]>()
  /** Whether its own start opens a window. */
  opensWindow = false
  #started?: Promise<void>
  #process?: ChildProcess
  #connection?: Connection
  /** Programs that hand a window over to this browser and end. */
  readonly #launchers = new Set<ChildProcess>()
  #isStopping = false
  readonly #exited = defer<string>()

  constructor(private readonly options: BrowserOptions) {
    this.isHeadless = options.extraArguments.some(argument => argument.startsWith("--headless"))
  }

  get connection() {
    if (!this.#connection) throw new Error("The browser does not run")
    return this.#connection
  }

  /**
   * Starts the program; its connection takes commands at once. Later calls wait for the first.
   * @param firstWindow where the first window appears; it opens in the same step, which is faster
   */
  start(firstWindow?: FirstWindow): Promise<void> {
    this.#started ??= this.#launch(firstWindow)
    return this.#started
  }

  async #launch(firstWindow?: FirstWindow) {
    const {program, profile, locale} = this.options
    this.opensWindow = firstWindow !== undefined && !this.isHeadless
    mkdirSync(profile, {recursive: true})
    const [letters] = await Promise.all([completeLocale(), endOrphan(profile)])
    writePreferences(profile, {locale, firstWindow, blankPage: this.options.blankPage})
    const child = spawn(
      program,
      [
        "--remote-debugging-pipe",
        this.opensWindow ? this.#windowArgument(firstWindow?.background) : "--no-startup-window",
        ...browserArguments,
        ...this.#sharedArguments(),
      ],
      {
        stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
        env: {
          ...process.env,
          ...letters,
          LANGUAGE: locale.replace("-", "_"),
          // A new window's frame paints before the page does: white, unless the desktop's theme is a dark one.
          ...(isDark(firstWindow?.background) && {GTK_THEME: process.env.GTK_THEME ?? "Adwaita:dark"}),
        },
      },
    )
    this.#process = child
    child.on("error", error => this.#end(error.message))
    child.on("exit", (code, signal) => this.#end(signal ?? `exit code ${code}`))
    this.#connection = new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable)
  }

  #windowArgument(background = "") {
    const {blankPage, name} = this.options
    return `--app=${blankPage}?${encodeURIComponent(background)}#${encodeURIComponent(name)}`
  }

  /** Opens a window through the program itself: slower than a running window can, but it needs none. */
  openWindow() {
    const launcher = spawn(this.options.program, [...this.#sharedArguments(), this.#windowArgument()], {
      stdio: "ignore",
    })
    this.#launchers.add(launcher)
    launcher.on("error", error => console.error(error))
    launcher.on("exit", () => this.#launchers.delete(launcher))
  }

  /** Answers how the program ended: its exit code or a signal. */
  async stop(): Promise<string> {
    await this.#started?.catch(() => {})
    if (!this.#process) return "never started"
    if (this.#isStopping) return this.#exited.promise
    this.#isStopping = true
    this.#connection?.browser.send("Browser.close").catch(() => {})
    const timer = setTimeout(() => this.#process?.kill("SIGKILL"), 3000)
    const end = await this.#exited.promise
    clearTimeout(timer)
    return end
  }

  #sharedArguments() {
    // The browser refuses to run as root with its sandbox, and says so in every window unless it is a test.
    const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []
    return [
      `--user-data-dir=${this.options.profile}`,
      `--class=${this.options.name}`,
      `--lang=${this.options.locale}`,
      ...asRoot,
      // One process less to start. Only here it would have no fewer rights in a process of its own.
      ...(process.platform === "linux" ? ["--enable-features=NetworkServiceInProcess2"] : []),
      ...displayArguments(),
      ...this.options.extraArguments,
    ]
  }

  #end(reason: string) {
    this.#connection?.close()
    // With nobody to hand its window to, a launcher would go on as a browser of its own.
    for (const launcher of this.#launchers) launcher.kill()
    this.#exited.resolve(reason)
    if (!this.#isStopping) this.lost.emit(reason)
    this.#isStopping = true
  }
}

/** Parts of the browser that no window of ours uses. Its address bar alone would start a page of its own. */
const unusedFeatures = [
  "Translate",
  "BackForwardCache",
  "MediaRouter",
  "OptimizationHints",
  "InterestFeedContentSuggestions",
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "WebUIOmniboxFullPopup",
]

const browserArguments = [
  // Our pages are files, and read their scripts, workers and data as files.
  "--allow-file-access-from-files",
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  // The shell decides which windows open.
  "--disable-popup-blocking",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-session-crashed-bubble",
  "--hide-crash-restore-bubble",
  "--noerrdialogs",
  "--password-store=basic",
  "--use-mock-keychain",
  `--disable-features=${unusedFeatures}`,
]
