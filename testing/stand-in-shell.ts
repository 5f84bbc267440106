/*
 * Plays the desktop shell in memory, so that host code runs in a test without windows on a screen.
 * The host gets `shell`; the test holds the object around it, through which it sends requests,
 * answers boxes and looks at what happened. A request goes from `invoke` to the handler that the
 * host registered on the bridge, and what the host sends ends in the window's `messages`. Windows
 * stay in one map from their creation until they are destroyed, and both sides see the same ones.
 */
import {mkdtempSync} from "node:fs"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {
  Application,
  Dialogs,
  MessageBoxOptions,
  Preventable,
  Shell,
  ShellWindow,
  WindowOptions,
} from "../shell"
import {DialogLooks} from "../shell/dialogs/looks"
import {Emitter, mayGoOn} from "../shell/events"

/**
 * One list for the type and for run time: a name added here gets its emitter and its property on
 * each window.
 */
const eventNames = [
  "onCloseRequested",
  "onClosed",
  "onShown",
  "onFocused",
  "onRestored",
  "onMaximised",
  "onFullScreenChanged",
  "onUnresponsive",
  "onResponsive",
  "onPageGone",
  "onPageLoaded",
  "onPageLeft",
  "onLink",
  "onExternalLink",
] as const
type EventName = (typeof eventNames)[number]

/** A window without a screen. Its page is the test: what the host sends arrives in `messages` and at `onMessage`. */
export class StandInWindow {
  isDestroyed = false
  isVisible = true
  isMinimised = false
  /**
   * No method here changes this one, `isFullScreen`, `isFocused` or `hasDeveloperTools`: a test
   * sets them itself.
   */
  isMaximised = false
  isFullScreen = false
  isFocused = false
  hasDeveloperTools = false
  content: "page" | "html" | "none" = "none"
  html = ""
  parameters: Record<string, string>
  bounds
  minimumSize
  readonly messages: {channel: string; args: unknown[]}[] = []
  onMessage: (channel: string, ...args: never[]) => void = () => {}

  private readonly emitters = Object.fromEntries(
    eventNames.map(name => [name, new Emitter<unknown[]>()]),
  ) as Record<EventName, Emitter<unknown[]>>

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly remove: () => void,
  ) {
    this.bounds = options.bounds
    this.minimumSize = options.minimumSize
    this.parameters = options.parameters ?? {}
    // These properties exist at run time only, so the class's type doesn't know them. Listeners
    // subscribe through them, while `raise` uses the emitters behind them.
    for (const name of eventNames) Object.assign(this, {[name]: this.emitters[name].event})
  }

  /**
   * Tells the listeners and nothing more: raising "onFocused" leaves `isFocused` as it was.
   */
  raise(event: EventName, ...args: unknown[]) {
    this.emitters[event].emit(...args)
  }

  /**
   * The old page is left before the parameters change, so listeners of onPageLeft still find the
   * old ones. Without an argument the window keeps its parameters, as in a reload.
   */
  async loadPage(_page: string, parameters = this.parameters) {
    this.leavePage("page")
    this.parameters = parameters
    this.raise("onPageLoaded")
  }
  async loadHtml(html: string) {
    this.leavePage("html")
    this.html = html
  }
  async processId() {
    return 4711
  }
  /**
   * A window that shows "none" or "html" has no page to leave, so its first load raises no
   * onPageLeft.
   */
  private leavePage(next: "page" | "html") {
    if (this.content === "page") this.raise("onPageLeft")
    this.content = next
  }
  killPage() {
    this.raise("onPageLeft")
    this.raise("onPageGone", {reason: "killed", exitCode: 9})
  }

  /**
   * Merges into a new object: {width: 500} on 800 × 600 gives 500 × 600 at the same place, and the
   * bounds in `options` stay untouched.
   */
  setBounds(bounds: object) {
    this.bounds = {...this.bounds, ...bounds}
  }
  setMinimumSize(size: {width: number; height: number}) {
    this.minimumSize = size
  }
  setShortcuts() {}
  decideOpenWindow() {}
  focus() {}
  show() {
    this.isVisible = true
    this.raise("onShown")
  }
  hide() {
    this.isVisible = false
  }
  minimise() {
    this.isMinimised = true
  }
  restore() {
    this.isMinimised = false
    this.raise("onRestored")
  }
  /**
   * Asks the listeners first, and one of them may keep the window open. `destroy` doesn't ask.
   */
  close() {
    const emitter = this.emitters.onCloseRequested as unknown as Emitter<[Preventable]>
    if (!this.isDestroyed && mayGoOn(emitter)) this.destroy()
  }
  /**
   * The window is marked and out of the map before the events, so a listener of onClosed no longer
   * finds it in `windows.all()`.
   */
  destroy() {
    this.isDestroyed = true
    this.remove()
    this.raise("onPageLeft")
    this.raise("onClosed")
  }
}

/**
 * The parts of the desktop shell that work without a browser: windows whose pages are played by the test,
 * messages both ways, and boxes that the test answers.
 */
export function createStandInShell({locale = "en-GB"} = {}) {
  const windows = new Map<number, StandInWindow>()
  let lastId = 0
  const handlers = new Map<string, (sender: ShellWindow, ...args: unknown[]) => unknown>()
  const quitRequested = new Emitter<[Preventable]>()
  const events = {
    secondInstance: new Emitter<[{args: readonly string[]; workingFolder: string}]>(),
    openFile: new Emitter<[string]>(),
    browserRestarted: new Emitter(),
  }
  const boxes: MessageBoxOptions[] = []
  const userData = mkdtempSync(join(tmpdir(), "folivant-test-"))

  const standIn = {
    events,
    /** Message boxes shown so far. */
    boxes,
    /** Answers a box with the label of a button. */
    answerBox: (_box: MessageBoxOptions): string | Promise<string> => {
      // A test that expects a box puts its own function here. Until then `showMessage` rejects,
      // though the box is in `boxes` already.
      throw new Error("No box was expected")
    },
    savePath: null as string | null,
    chosenFiles: null as string[] | null,
    hasQuit: false,
    userData,
    // Sets the content directly, so the window counts as showing a page without onPageLoaded
    // having been raised.
    createWindow() {
      const bounds = {x: 0, y: 0, width: 800, height: 600}
      const window = shell.windows.create({title: "Test", bounds}) as unknown as StandInWindow
      window.content = "page"
      return window
    },
    /** A request of a window's page. */
    invoke: async (window: StandInWindow, channel: string, ...args: unknown[]) => {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler for ${channel}`)
      return handler(window as unknown as ShellWindow, ...args)
    },
  }

  const dialogs: Partial<Dialogs> = {
    looks: new DialogLooks(locale),
    // Turns the label into the index that the host expects: "Cancel" among "Save" and "Cancel"
    // gives 1. A label that no button has is an error, so a misspelt answer can't pass for a
    // choice.
    async showMessage(box) {
      boxes.push(box)
      const label = await standIn.answerBox(box)
      const index = box.buttons.indexOf(label)
      if (index < 0) throw new Error(`"${label}" is none of ${box.buttons.join(", ")}`)
      return index
    },
    // Read at each call, so a test can change the answer between two dialogs.
    pickSavePath: async () => standIn.savePath,
    pickFiles: async () => standIn.chosenFiles,
  }

  const app: Partial<Application> = {
    name: "Folivant",
    version: "1.0.0",
    isPackaged: false,
    locale,
    args: [],
    folders: {userData, documents: userData, home: userData, temporary: tmpdir(), resources: userData},
    onQuitRequested: quitRequested.event,
    onSecondInstance: events.secondInstance.event,
    onOpenFile: events.openFile.event,
    onBrowserRestarted: events.browserRestarted.event,
    // A listener of onQuitRequested can stop this before anything changes. Otherwise each window
    // is asked through `close`, which may delete it from the map during the loop; a Map allows
    // that.
    quit() {
      if (!mayGoOn(quitRequested)) return
      standIn.hasQuit = true
      for (const window of windows.values()) window.close()
    },
  }

  const display = {id: "1", isPrimary: true, scaleFactor: 1}
  const area = {x: 0, y: 0, width: 1920, height: 1040}
  const displayAnywhere = async () => ({...display, bounds: area, workArea: area})

  const shell = {
    app,
    dialogs,
    windows: {
      // Numbers start at 1 and aren't used again after a window is gone.
      create(options: WindowOptions) {
        const id = ++lastId
        const window = new StandInWindow(id, options, () => windows.delete(id))
        windows.set(id, window)
        return window
      },
      // A copy, which stays whole while windows close in a loop over it.
      all: () => [...windows.values()],
    },
    bridge: {
      handle(channel: string, handler: (sender: ShellWindow, ...args: unknown[]) => unknown) {
        if (handlers.has(channel)) throw new Error(`${channel} has a handler already`)
        handlers.set(channel, handler)
      },
      // Shares the map with `handle`, so a channel has one listener or one handler, and `invoke`
      // reaches either. It needs `this`, so call it on the bridge.
      on(channel: string, listener: (sender: ShellWindow, ...args: unknown[]) => void) {
        this.handle(channel, listener)
      },
      // Recorded first, so `onMessage` finds the message in `messages` already.
      send(window: StandInWindow, channel: string, ...args: never[]) {
        window.messages.push({channel, args})
        window.onMessage(channel, ...args)
      },
    },
    desktop: {
      primaryDisplay: displayAnywhere,
      displayNearest: displayAnywhere,
      displayMatching: displayAnywhere,
      pointerPosition: async () => ({x: 0, y: 0}),
      onDisplaysChanged: new Emitter().event,
      showTrayIcon: async () => true,
      removeTrayIcon() {},
    },
  } as unknown as Shell

  // Extends the same object instead of copying it: the functions above read `answerBox`,
  // `savePath` and `chosenFiles` from it, and so see what a test sets later.
  return Object.assign(standIn, {shell})
}
