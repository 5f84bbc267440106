import {existsSync} from "node:fs"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {Emitter, mayGoOn} from "../events"
import type {Application, ApplicationFolders, Preventable} from "../types"
import {type DisplayVariables, readDisplayVariables} from "./display-variables"
import {applicationFolders} from "./folders"
import {lockInstance, type Start} from "./instance-lock"
import {systemLocale} from "./locale"
import {openSessionFolder} from "./session-folder"

export interface ApplicationOptions {
  name: string
  version: string
  /**
   * Folder of the built application; its pages lie in "pages" below it. They are known by their addresses, in which
   * browsers write the letter of a drive large: so must this.
   */
  resources: string
  /** Path of the image that windows show as their icon, unless their page names another. */
  icon?: string
  /** Whether a file or folder can have the name. The file dialogs refuse others. */
  canBeName(name: string): boolean
}

/** After this time, in milliseconds, an application that was asked to end goes on, as its user decides something. */
const quitting = 1000

/** Milliseconds that drives and name servers have to answer at the very end. */
const lastAnswers = 500
/** Whether one of them is still asked. Each question keeps a thread busy, and a process that ends waits for its threads. */
const hasRequests = () => process.getActiveResourcesInfo().some(name => name.includes("Req"))

/** The facts about this run, its lock and its end. What needs the browser is given by the shell. */
export class ShellApplication implements Application {
  readonly name: string
  readonly version: string
  readonly isPackaged: boolean
  readonly locale = systemLocale()
  readonly programPath = process.execPath
  /** The program itself comes first. */
  readonly args = process.argv.slice(1)
  readonly folders: ApplicationFolders
  /** Holds the lock and the browser's profile. */
  sessionFolder = ""

  readonly #secondInstance = new Emitter<[Start]>()
  readonly #quitRequested = new Emitter<[Preventable]>()
  readonly browserLost = new Emitter<[{reason: string}]>()
  readonly browserRestarted = new Emitter()
  readonly onSecondInstance = this.#secondInstance.event
  readonly onQuitRequested = this.#quitRequested.event
  readonly onBrowserLost = this.browserLost.event
  readonly onBrowserRestarted = this.browserRestarted.event
  readonly onOpenFile = new Emitter<[string]>().event

  #unlock?: () => void
  #quitRequestedAt = Number.NEGATIVE_INFINITY
  #isEnding = false

  constructor(
    {name, version, resources}: ApplicationOptions,
    readonly onAllWindowsClosed: Application["onAllWindowsClosed"],
    readonly onActivate: Application["onActivate"],
    private readonly browser: Pick<Application, "start" | "processes"> & {
      startEarly(): void
      offerDisplay(variables: DisplayVariables): void
      stop(): Promise<void>
    },
  ) {
    this.name = name
    this.version = version
    this.isPackaged = !existsSync(join(resources, "..", "package.json"))
    this.folders = applicationFolders(name, resources)
    for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, () => this.quit())
  }

  setUserDataFolder(path: string) {
    if (this.#unlock) throw new Error("The user data folder is in use already")
    this.folders.userData = path
  }

  async acquireLock() {
    const start = {args: this.args, workingFolder: process.cwd(), display: readDisplayVariables()}
    const {userData} = this.folders
    try {
      this.sessionFolder = openSessionFolder(userData)
      this.#unlock = await lockInstance(this.sessionFolder, start, async second => {
        await this.#untilItGoesOn()
        this.browser.offerDisplay(second.display)
        this.#secondInstance.emit(second)
      })
    } catch (error) {
      const {code = ""} = error as NodeJS.ErrnoException
      if (!["EACCES", "EPERM", "EROFS", "ENOTDIR", "EEXIST"].includes(code)) throw error
      throw new Error(`${this.name} cannot write to its data folder: allow it to write to ${userData}.`)
    }
    if (!this.#unlock) return false
    this.browser.startEarly()
    return true
  }

  /** A start that comes while the application ends is not for this one: it waits, and then begins by itself. */
  async #untilItGoesOn() {
    while (this.#isEnding || performance.now() - this.#quitRequestedAt < quitting) await sleep(50)
  }

  start() {
    return this.browser.start()
  }

  processes() {
    return this.browser.processes()
  }

  quit() {
    this.#quitRequestedAt = performance.now()
    if (mayGoOn(this.#quitRequested)) this.exit()
  }

  async exit(code = 0): Promise<never> {
    await this.stop()
    for (const end = performance.now() + lastAnswers; hasRequests() && performance.now() < end; )
      await sleep(20)
    if (hasRequests()) process.kill(process.pid, "SIGKILL")
    process.exit(code)
  }

  /** Ends everything but this process. */
  async stop() {
    this.#isEnding = true
    await this.browser.stop()
    this.#unlock?.()
  }
}
