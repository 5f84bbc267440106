import {readFileSync} from "node:fs"
import type {Session} from "../browser/connection"
import {findPageProcess} from "../browser/processes"
import {defer} from "../deferred"
import {mayGoOn} from "../events"
import type {
  Area,
  OpenRequest,
  PageGoneReason,
  Rectangle,
  ShellWindow,
  Shortcut,
  Size,
  WindowOptions,
} from "../types"
import type {XWindow} from "../x11/window-hints"
import type {GuardReport} from "./guard-report"
import {Heartbeat} from "./heartbeat"
import type {PageTarget} from "./page-target"
import {WindowEvents} from "./window-events"
import {WindowPlace, type WindowState} from "./window-place"

/** What a window needs of its surroundings. */
interface WindowSurroundings {
  /** Address of the folder of all our pages, with a slash at the end; the application's lie in "pages". */
  pages: string
  icon?: string
  browser(): Session
  /** Where pages of this window reach the host. */
  bridgeAddress(window: ShellWindow): string
  workArea(bounds: Rectangle): Promise<Rectangle>
  closeTarget(targetId: string): void
  onDestroyed(window: BrowserWindow): void
}

interface Attached {
  page: PageTarget
  /** The browser's number for the window. */
  windowId: number
}

type Shown = {page: string; parameters: Record<string, string>} | {html: string}

/** For pages that may load no files. */
const withContent = (icon: string) => `data:image/png;base64,${readFileSync(new URL(icon), "base64")}`

const isExternal = (url: string) => /^(https?|mailto|tel):/i.test(url)

export class BrowserWindow extends WindowEvents implements ShellWindow {
  isDestroyed = false
  isFocused = false
  isVisible: boolean
  /** A page opened it and gives it its content. */
  isChild = false
  readonly place: WindowPlace
  /** Its side towards the window manager; nothing where there is no X server. */
  xWindow: Promise<XWindow | undefined> = Promise.resolve(undefined)
  readonly #surroundings: WindowSurroundings
  #parameters: Record<string, string>
  #shown?: Shown
  #attached = defer<Attached>()
  #isAttached = false
  #target?: PageTarget
  #commands: Promise<unknown> = Promise.resolve()
  /** The page leaves because the shell wants it to: closing is not asked about. */
  #isLeaving = false
  #shortcuts: {shortcut: Shortcut; run(event: {isRepeat: boolean}): void}[] = []
  #decideOpenWindow: (request: OpenRequest) => WindowOptions | undefined = () => undefined
  #developerTools?: string
  #holders = 0
  /** The window comes back without the keyboard. */
  #staysInactive = false

  readonly #heartbeat = new Heartbeat(
    async () => (await this.#attached.promise).page.session.send("Runtime.evaluate", {expression: "0"}),
    isResponsive => (isResponsive ? this.emitters.responsive : this.emitters.unresponsive).emit(),
  )

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    readonly isInternal: boolean,
    surroundings: WindowSurroundings,
  ) {
    super()
    this.#surroundings = surroundings
    this.#parameters = options.parameters ?? {}
    this.isVisible = options.visible ?? true
    this.place = new WindowPlace(options.bounds, options.minimumSize ?? {width: 0, height: 0}, this.emitters)
  }

  get bounds() {
    return this.place.bounds
  }
  get isMinimised() {
    return this.place.state === "minimized"
  }
  get isMaximised() {
    return this.place.state === "maximized"
  }
  get isFullScreen() {
    return this.place.state === "fullscreen"
  }
  get content() {
    if (!this.#shown) return "none"
    return "page" in this.#shown ? "page" : "html"
  }
  get hasDeveloperTools() {
    return this.#developerTools !== undefined
  }
  get targetId() {
    return this.#target?.id
  }
  /** The page that is there now, if any. */
  get target() {
    return this.#target
  }

  /** The page, while it can be expected to do something for the shell. */
  get answeringTarget() {
    return this.#target && !this.#target.hasCrashed && this.#heartbeat.isResponsive ? this.#target : undefined
  }

  // -------------------------------------------------------------------------------- the browser's side

  /** The browser has opened this window, for the first time or again. */
  async attach(page: PageTarget) {
    this.#target = page
    const {session} = page
    page.prepare()
    if (this.options.background) page.setBackground(this.options.background)
    if (this.isChild) {
      this.#shown = {page: "", parameters: this.#parameters} // what its opener puts there
      page.setDocumentSettings(this.#documentSettings()).catch(() => {})
    }
    page.reports.event(report => this.#hear(report))
    page.loaded.event(() => this.emitters.pageLoaded.emit())
    session.on("Page.javascriptDialogOpening", ({type}) => {
      if (type !== "beforeunload") return
      session.send("Page.handleJavaScriptDialog", {accept: this.#isLeaving}).catch(() => {})
      if (this.#isLeaving) return
      // Without a wish to go elsewhere, the browser asks because somebody closes the window.
      if (page.destination === undefined) this.close()
      else this.follow(page.destination)
    })
    const browser = this.#surroundings.browser()
    // What its first document needs is on the way to the page while the page's process still starts.
    const isRunning = session.send("Runtime.runIfWaitingForDebugger")
    isRunning.catch(() => {})
    const {windowId, bounds} = await browser.send("Browser.getWindowForTarget", {targetId: page.id})
    const {x, y, width, height} = this.bounds
    if (bounds.left !== x || bounds.top !== y || bounds.width !== width || bounds.height !== height)
      await this.#applyPlace(windowId, this.bounds)
    if (this.isDestroyed) return this.#surroundings.closeTarget(page.id)
    this.#isAttached = true
    this.#attached.resolve({page, windowId})
    await isRunning
    this.#tellManager(window => window.setStates())
    if (this.isChild) page.askBeforeClosing()
    this.#heartbeat.start()
  }

  /** The window is gone from the screen, though nobody closed it. */
  detach() {
    this.#target = undefined
    this.#developerTools = undefined
    this.#shown = undefined
    this.#heartbeat.stop()
    if (this.isFocused) this.#setFocused(false)
    if (!this.#isAttached) return // what was asked of it waits for the next browser
    this.#isAttached = false
    this.#attached = defer()
    this.#commands = Promise.resolve()
  }

  /** The page's process ended. */
  pageEnded(reason: PageGoneReason, exitCode: number) {
    this.#heartbeat.stop()
    if (this.#target?.isBeingEnded) return
    this.emitters.pageGone.emit({reason, exitCode})
  }

  decideOnChild(request: OpenRequest) {
    const options = this.#decideOpenWindow(request)
    if (!options) this.follow(request.url)
    return options
  }

  #hear(report: GuardReport) {
    if (report.type === "link") return this.follow(report.url)
    if (report.type === "shortcut") return this.#shortcuts[report.index]?.run({isRepeat: report.isRepeat})
    if (report.type === "frame-key")
      return this.#tell(({page}) => page.evaluateInGuard(`pressKey(${JSON.stringify(report.pressed)})`))
    this.#tell(async ({windowId}) => {
      const wasMinimised = this.isMinimised
      await this.place.refresh(this.#surroundings.browser(), windowId)
      // Some window managers give such a window the keyboard before its page can take it.
      if (wasMinimised && !this.isMinimised && !this.#staysInactive) this.focus()
      this.#staysInactive = false
    })
    this.#setFocused(report.isFocused)
  }

  /** A link that leads out of our pages. */
  follow(url: string) {
    if (this.content === "html") this.emitters.link.emit(url)
    else if (isExternal(url)) this.emitters.externalLink.emit(url)
  }

  followExternal(url: unknown) {
    if (typeof url === "string") this.follow(url)
  }

  #setFocused(isFocused: boolean) {
    if (this.isFocused === isFocused) return
    this.isFocused = isFocused
    ;(isFocused ? this.emitters.focused : this.emitters.blurred).emit()
  }

  /** Runs a command when the window is there and the commands before it are done. */
  #do<Result>(command: (attached: Attached) => Result | Promise<Result>): Promise<Result> {
    const done = this.#commands.then(() => this.#attached.promise).then(command)
    this.#commands = done.catch(() => {})
    return done
  }

  /** A command whose failure only means that the window is gone. */
  #tell(command: (attached: Attached) => unknown) {
    this.#do(command).catch(() => {})
  }

  // -------------------------------------------------------------------------------- what it shows

  loadPage(page: string, parameters = this.#parameters) {
    this.#parameters = parameters
    return this.#load({page, parameters}, new URL(page, `${this.#surroundings.pages}pages/`).href)
  }

  loadHtml(html: string) {
    return this.#load({html}, `data:text/html;charset=utf-8,${encodeURIComponent(html)}`)
  }

  async reload() {
    const shown = this.#shown
    if (!shown || this.isChild) return
    await ("page" in shown ? this.loadPage(shown.page, shown.parameters) : this.loadHtml(shown.html))
  }

  async #load(shown: Shown, url: string) {
    const {load} = await this.#do(async ({page}) => {
      this.#shown = shown
      this.#isLeaving = true
      try {
        await page.revive()
        await page.setDocumentSettings(this.#documentSettings())
        return await page.navigate(url)
      } finally {
        this.#isLeaving = this.isDestroyed
      }
    })
    this.#heartbeat.start()
    await load
  }

  #documentSettings() {
    const shown = this.#shown
    const isApplicationPage = shown !== undefined && "page" in shown
    const {pages, icon} = this.#surroundings
    return {
      title: this.options.title,
      pages,
      icon: icon && this.content === "html" ? withContent(icon) : icon,
      isApplicationPage,
      shortcuts: this.#shortcuts.map(({shortcut}) => shortcut),
      bridge: isApplicationPage
        ? {
            address: this.#surroundings.bridgeAddress(this),
            dictionary: `${pages}shell/inject/dictionary.json`,
            parameters: shown.parameters,
          }
        : undefined,
    }
  }

  evaluate<Value>(expression: string) {
    return this.#do(({page}) => ({answer: page.evaluate<Value>(expression)})).then(({answer}) => answer)
  }

  async processId() {
    const page = this.answeringTarget
    return page && findPageProcess(this.#surroundings.browser(), page.session).catch(() => undefined)
  }

  async filePaths(batch: number) {
    return this.#target?.filePaths(batch) ?? []
  }

  setShortcuts(shortcuts: {shortcut: Shortcut; run(event: {isRepeat: boolean}): void}[]) {
    this.#shortcuts = shortcuts
    if (!this.#shown) return // its document will learn them
    this.#tell(async ({page}) => {
      const settings = this.#documentSettings()
      await page.setDocumentSettings(settings)
      return page.evaluateInGuard(`setShortcuts(${JSON.stringify(settings.shortcuts)})`)
    })
  }

  decideOpenWindow(decide: (request: OpenRequest) => WindowOptions | undefined) {
    this.#decideOpenWindow = decide
  }

  // -------------------------------------------------------------------------------- place and state

  setBounds(bounds: Partial<Rectangle>) {
    const next = this.place.change(bounds)
    this.#tell(({windowId}) => this.#applyPlace(windowId, next))
  }

  async #applyPlace(windowId: number, bounds: Rectangle) {
    const window = this.options.transparent ? await this.xWindow : undefined
    if (!(await window?.setBounds(bounds)))
      await this.place.apply(this.#surroundings.browser(), windowId, bounds)
  }

  setMinimumSize(size: Size) {
    this.place.minimumSize = size
    this.#tellManager(window => {
      window.minimumSize = size
      return window.keepMinimumSize()
    })
    if (this.bounds.width < size.width || this.bounds.height < size.height) this.setBounds({})
  }

  center() {
    this.#tell(async () => {
      const area = await this.#surroundings.workArea(this.bounds)
      const {width, height} = this.bounds
      this.setBounds({
        x: Math.round(area.x + (area.width - width) / 2),
        y: Math.round(area.y + (area.height - height) / 2),
      })
    })
  }

  show() {
    this.showInactive()
    this.focus()
  }

  showInactive() {
    if (this.isMinimised) {
      this.#staysInactive = true
      this.restore()
    }
    if (this.isVisible) return
    this.isVisible = true
    this.#tellManager(window => window.show())
    this.emitters.shown.emit()
  }

  focus() {
    this.#tellManager(window => window.activate())
    this.#tell(({page}) => page.session.send("Page.bringToFront"))
  }

  hide() {
    this.isVisible = false
    this.#tellManager(
      window => window.hide(),
      () => this.minimise(),
    )
  }

  /** Beside the other commands, which must not wait for the window manager. */
  async #tellManager(command: (window: XWindow) => unknown, withoutManager?: () => void) {
    try {
      await this.#attached.promise
      const window = await this.xWindow
      await (window ? command(window) : withoutManager?.())
    } catch {} // the window is gone
  }

  minimise() {
    this.#setState("minimized")
  }
  maximise() {
    this.#setState("maximized")
  }
  restore() {
    this.#setState("normal")
  }
  setFullScreen(on: boolean) {
    this.#setState(on ? "fullscreen" : "normal")
  }

  #setState(state: WindowState) {
    this.#tell(({windowId}) => this.place.applyState(this.#surroundings.browser(), windowId, state))
  }

  setAlwaysOnTop(on: boolean) {
    this.#tellManager(window => window.setAlwaysOnTop(on))
  }

  setOutline(areas: Area[]) {
    this.#tellManager(window => window.cut(areas))
  }

  holdPicture() {
    return this.#tellManager(window => window.hold())
  }

  /** Counts: each dialog in front of the window holds it. */
  setIgnoresInput(on: boolean) {
    this.#holders += on ? 1 : -1
    this.#tell(({page}) => page.session.send("Input.setIgnoreInputEvents", {ignore: this.#holders > 0}))
  }

  openDeveloperTools() {
    this.#tell(async ({page}) => {
      if (this.#developerTools) return
      const {targetId} = await this.#surroundings.browser().send("Target.openDevTools", {targetId: page.id})
      this.#developerTools = targetId
    })
  }

  closeDeveloperTools() {
    if (this.#developerTools) this.#surroundings.closeTarget(this.#developerTools)
    this.#developerTools = undefined
  }

  // -------------------------------------------------------------------------------- closing

  close() {
    if (!this.isDestroyed && mayGoOn(this.emitters.closeRequested)) this.destroy()
  }

  destroy() {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.#isLeaving = true
    this.#heartbeat.stop()
    this.closeDeveloperTools()
    if (this.#target) this.#surroundings.closeTarget(this.#target.id)
    this.#attached.reject(new Error("The window is closed"))
    this.#surroundings.onDestroyed(this)
    this.emitters.closed.emit()
  }
}
