import {join} from "node:path"
import {serviceConfig} from "../../config/folivant-services"
import type {NewWindowOptions, WindowParameters} from "../../packages/core/channels/window"
import * as channels from "../../packages/core/channels/window"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {logErrorEvent, logEvent} from "../logging"
import {StateFile} from "../state-file"
import {readUserSettings} from "../user-settings"
import {openExternal} from "./external"
import {HiddenWindows} from "./hidden-windows"
import {expandInto, fullWindowSize, placeWindow, smallestSize, startupDisplay, stepAside} from "./place"
import {recoveryAction, recoveryPageHtml} from "./recovery-page"
import {RememberedWindows} from "./remembered-windows"

/** How long a page may hang before the recovery page takes its place. */
const patience = 12_000

export interface CreateWindowOptions extends NewWindowOptions {
  /** Milliseconds since the epoch, from which the window's start is timed. */
  startupStartedAt?: number
  /** Opens small, for the welcome screen. */
  onboarding?: boolean
  /** Runs no plugin that the user has installed: one of them may have stopped the window before. */
  onlyShippedPlugins?: boolean
}

interface ApplicationWindowsOptions {
  shell: Shell
  ipc: Ipc
  /** Path of the application's page below the pages folder. */
  page: string
}

/** The application's windows: creates them and looks after their pages. */
export class ApplicationWindows {
  readonly hidden: HiddenWindows
  readonly remembered: RememberedWindows
  /** The open windows. */
  private readonly parameters = new Map<ShellWindow, WindowParameters>()
  private readonly onboarding = new WeakSet<ShellWindow>()
  private readonly recovering = new WeakSet<ShellWindow>()
  private readonly createdListeners: ((window: ShellWindow) => void)[] = []

  constructor(private readonly options: ApplicationWindowsOptions) {
    this.hidden = new HiddenWindows(options.shell)
    const {userData} = options.shell.app.folders
    this.remembered = new RememberedWindows(new StateFile(join(userData, "appConfig", "open-windows.json")))
    // The browser took every page with it; the windows are the same and go on where they were.
    options.shell.app.onBrowserRestarted(() => {
      for (const window of this.parameters.keys()) this.reopenPage(window)
    })
  }

  /** Runs for every new window before its page loads. */
  onCreated(listener: (window: ShellWindow) => void) {
    this.createdListeners.push(listener)
  }

  /** Runs for every window, those that are open and those to come. */
  onEach(listener: (window: ShellWindow) => void) {
    for (const window of this.parameters.keys()) listener(window)
    this.onCreated(listener)
  }

  mainWindows(): ShellWindow[] {
    return [...this.parameters.keys()]
  }

  has(window: ShellWindow) {
    return this.parameters.has(window)
  }

  /** The persistent identities of the open windows, and of those that come back. */
  identities(): string[] {
    const open = [...this.parameters.values()].map(parameters => parameters["window-id"])
    return [...new Set([...open, ...this.remembered.identities()])]
  }

  /** The window's page has opened a workspace, which it finds again after a crash and a restart. */
  showsFolder(window: ShellWindow, folder: string) {
    const parameters = this.parameters.get(window)
    if (!parameters) return
    parameters["open-folder"] = folder
    this.remembered.showsFolder(parameters["window-id"], folder)
  }

  /** Shows a window to the user, wherever it is hidden. */
  bringUp(window: ShellWindow) {
    if (!this.hidden.restore(window) && !window.isVisible) window.show()
  }

  async createMainWindow(options: CreateWindowOptions = {}): Promise<ShellWindow> {
    const {shell} = this.options
    const {screenX, screenY, onboarding = false} = options
    const point =
      Number.isFinite(screenX) && Number.isFinite(screenY)
        ? {x: Math.round(screenX!), y: Math.round(screenY!)}
        : undefined
    const {workArea} = await (point ? shell.desktop.displayNearest(point) : startupDisplay(shell.desktop))
    const full = fullWindowSize(workArea)
    const size = onboarding ? {width: Math.min(860, full.width), height: Math.min(780, full.height)} : full
    const minimumSize = onboarding
      ? {width: Math.min(540, size.width), height: Math.min(480, size.height)}
      : smallestSize(size)
    const startedAt = options.startupStartedAt ?? Date.now()
    const parameters: WindowParameters = {
      "window-id": String(options.identity ?? Date.now()),
      "window-retrive": options.windowRetrive === true ? "true" : "false",
      "open-file": options.openFile ?? "",
      "open-folder": options.folder ?? "",
      "startup-started-at": String(startedAt),
      "window-frame": "system",
      "only-shipped-plugins": options.onlyShippedPlugins ? "true" : "false",
      services: JSON.stringify(serviceConfig),
    }

    // What a window paints before its page does: so nothing flashes.
    const {background = "#f8f9fb", language} = await readUserSettings(shell.app.folders.userData)
    const place = placeWindow(workArea, size, point)
    const others = shell.windows.all().map(({bounds}) => bounds)
    const window = shell.windows.create({
      title: shell.app.isPackaged ? "Folivant" : "Folivant-dev",
      bounds: point ? place : stepAside(workArea, place, others),
      minimumSize,
      background,
      parameters: {...parameters},
    })
    this.parameters.set(window, parameters)
    const {looks} = shell.dialogs
    if (language) looks.set(window, {...looks.of(), language})
    if (onboarding) this.onboarding.add(window)
    window.onFocused(() => this.remembered.used(parameters["window-id"]))
    window.onClosed(() => {
      this.parameters.delete(window)
      this.remembered.closed(parameters["window-id"])
    })
    for (const listener of this.createdListeners) listener(window)
    const markMilestone = (stage: string) => {
      const durationMs = Date.now() - Number(parameters["startup-started-at"])
      console.log(`[startup] ${stage}: ${durationMs} ms`)
      // The only log record that names a window by its identity.
      logEvent("info", "startup.window.milestone", {
        stage,
        windowId: Number(parameters["window-id"]),
        durationMs,
      })
    }
    markMilestone("Window created")
    window.onPageLoaded(() => markMilestone("Renderer document loaded"))
    this.guardPage(window)
    this.tellEdges(window)
    this.takeKeys(window)
    window.onExternalLink(url => openExternal(shell.desktop, url))
    this.loadAppPage(window)
    return window
  }

  /** Grows a window that was opened for the welcome screen; leaves others alone. */
  async expandOnboardingWindow(window: ShellWindow) {
    if (!this.onboarding.delete(window) || window.isDestroyed) return
    const {workArea} = await this.options.shell.desktop.displayMatching(window.bounds)
    const bounds = expandInto(workArea, window.bounds)
    window.setBounds(bounds)
    window.setMinimumSize(smallestSize(bounds))
  }

  // ------------------------------------------------------------------------------------ pages

  private loadAppPage(window: ShellWindow) {
    this.recovering.delete(window)
    window.loadPage(this.options.page, {...this.parameters.get(window)}).catch(error => {
      if (!window.isDestroyed) logErrorEvent("renderer.load.failed", error, {windowId: window.id})
    })
  }

  /** After a crash the window goes on with its own record instead of the file that it once began with. */
  private reopenPage(window: ShellWindow) {
    const parameters = this.parameters.get(window)
    if (!parameters) return
    parameters["window-retrive"] = "true"
    parameters["open-file"] = ""
    parameters["startup-started-at"] = String(Date.now())
    this.loadAppPage(window)
  }

  private showRecoveryPage(window: ShellWindow, reason: string) {
    if (window.isDestroyed) return
    this.recovering.add(window)
    const {FOLIVANT_LOCALE} = process.env
    const {language} = this.options.shell.dialogs.looks.of(window)
    const isEnglish = (FOLIVANT_LOCALE || language) === "en"
    window.loadHtml(recoveryPageHtml(reason, isEnglish ? "en" : "zh-CN")).catch(error => {
      if (!window.isDestroyed) console.error("[renderer-recovery] failed to show recovery page", error)
    })
  }

  private guardPage(window: ShellWindow) {
    let timer: NodeJS.Timeout | undefined
    const calm = () => clearTimeout(timer)
    window.onUnresponsive(() => {
      calm()
      timer = setTimeout(() => this.showRecoveryPage(window, "Renderer became unresponsive"), patience)
    })
    window.onResponsive(calm)
    window.onClosed(calm)
    window.onPageGone(({reason, exitCode}) => {
      calm()
      if (reason !== "clean-exit") this.showRecoveryPage(window, `Renderer stopped: ${reason} (${exitCode})`)
    })
    window.onLink(url => {
      if (this.recovering.has(window)) this.recover(window, url)
    })
  }

  private recover(window: ShellWindow, url: string) {
    const action = recoveryAction(url)
    if (action === "reload") this.reopenPage(window)
    else if (action === "close") window.close()
    else if (action === "safe-workspace") void this.startAfresh(window)
  }

  /** A new window without the tabs of one that has failed. */
  private async startAfresh(failed: ShellWindow) {
    const {"window-id": identity, "open-folder": folder} = this.parameters.get(failed)!
    const window = await this.createMainWindow({folder, onlyShippedPlugins: true})
    this.remembered.replace(identity, this.parameters.get(window)!["window-id"])
    failed.close()
  }

  // ------------------------------------------------------------------------------------ frame and keys

  private tellEdges(window: ShellWindow) {
    if (process.platform !== "linux") return
    const tell = () =>
      this.options.ipc.send(window, channels.edgeToEdge, window.isMaximised || window.isFullScreen)
    window.onMaximised(tell)
    window.onRestored(tell)
    window.onFullScreenChanged(tell)
    window.onPageLoaded(tell)
  }

  private takeKeys(window: ShellWindow) {
    const {ipc, shell} = this.options
    const isMac = process.platform === "darwin"
    const closeTab = ({isRepeat}: {isRepeat: boolean}) => {
      if (!isRepeat) ipc.send(window, channels.closeTab)
    }
    const toggleTools = () => {
      if (window.hasDeveloperTools) window.closeDeveloperTools()
      else window.openDeveloperTools()
    }
    window.setShortcuts([
      {shortcut: {key: "w", control: true}, run: closeTab},
      ...(isMac
        ? [
            {shortcut: {key: "w", meta: true}, run: closeTab},
            {shortcut: {key: "q", meta: true}, run: () => shell.app.quit()},
          ]
        : []),
      {shortcut: {key: "F12", shift: true, control: !isMac, meta: isMac}, run: toggleTools},
    ])
  }
}
