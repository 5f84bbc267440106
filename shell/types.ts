/**
 * What the desktop shell offers to the program that runs on it. The shell opens windows, carries
 * messages between pages and host, and reaches the desktop; it knows nothing of the product.
 */

/** Adds a listener and returns the function that removes it. */
export type Event<Args extends unknown[] = []> = (listener: (...args: Args) => void) => () => void

/** Something that happens unless a listener objects, in the same turn of the event loop. */
export interface Preventable {
  readonly defaultPrevented: boolean
  preventDefault(): void
}

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rectangle extends Point, Size {}

export interface Shell {
  readonly app: Application
  readonly windows: Windows
  readonly bridge: Bridge
  readonly dialogs: Dialogs
  readonly desktop: Desktop
  readonly printing: Printing
  readonly secrets: Secrets
  readonly spelling: Spelling
}

// ---------------------------------------------------------------------------------- application

export interface ApplicationFolders {
  /** Settings, logs, databases; the browser's profile lies in a folder of its own inside it. */
  userData: string
  documents: string
  home: string
  temporary: string
  /** Where the built application lies: pages, images, templates. */
  resources: string
}

export interface ProcessFigures {
  /** Such as "browser", "renderer", "GPU". */
  type: string
  processId: number
  /** Percent of one processor core since the last call. */
  cpu: number
  /** In bytes; 0 where the system does not tell. */
  memory: number
}

export interface Application {
  readonly name: string
  readonly version: string
  /** False in a run from the sources. */
  readonly isPackaged: boolean
  /** The desktop's language, such as "zh-CN" or "en-GB". */
  readonly locale: string
  /** The program that starts this application, for file associations and shortcuts. */
  readonly programPath: string
  /** The command line: the application's own program, then what the user gave. */
  readonly args: readonly string[]
  readonly folders: Readonly<ApplicationFolders>

  /** Moves the user data folder; only before `acquireLock`. */
  setUserDataFolder(path: string): void

  /**
   * Makes this process the only one that uses its user data folder. False: another instance runs, it has
   * received this process's arguments and working folder, and this process has nothing left to do.
   */
  acquireLock(): Promise<boolean>
  /** `args` as above. */
  readonly onSecondInstance: Event<[{args: readonly string[]; workingFolder: string}]>

  /** Starts the browser. Windows may be created before; they appear when it is ready. */
  start(): Promise<void>

  /** Asks to quit; a listener of `onQuitRequested` can stop it, and may ask again later. */
  quit(): void
  readonly onQuitRequested: Event<[Preventable]>
  /** Ends the process without asking, after the browser and its helpers are gone. */
  exit(code?: number): Promise<never>

  /** The desktop asks to open a file (macOS). */
  readonly onOpenFile: Event<[path: string]>
  /** The dock icon was clicked (macOS). */
  readonly onActivate: Event
  /** Not raised when the browser process died. */
  readonly onAllWindowsClosed: Event

  /** What the browser's processes use. */
  processes(): Promise<ProcessFigures[]>

  /** The browser process died; all windows are gone from the screen, their objects live on. */
  readonly onBrowserLost: Event<[{reason: string}]>
  /** The browser runs again; each window has been opened anew and asks for its page. */
  readonly onBrowserRestarted: Event
}

// ---------------------------------------------------------------------------------- windows

/** A key combination; modifiers that are not named must be up. */
export interface Shortcut {
  /** As in `KeyboardEvent.key`, compared without regard to case. */
  key: string
  control?: boolean
  shift?: boolean
  alt?: boolean
  meta?: boolean
}

export interface WindowOptions {
  title: string
  bounds: Rectangle
  minimumSize?: Size
  /** "system": the desktop's title bar; "none": the page draws everything. Default "system". */
  frame?: "system" | "none"
  transparent?: boolean
  /** The window that this one belongs to, as a dialog that stays in front of it. */
  parent?: ShellWindow
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  /** False: the window never takes the keyboard. Default true. */
  focusable?: boolean
  /** Colour before the page has painted, as "#rrggbb". */
  background?: string
  /** What the page reads with `desktopBridge.getParam`. */
  parameters?: Record<string, string>
  /** Default true. */
  visible?: boolean
}

export type PageGoneReason = "crashed" | "killed" | "out-of-memory" | "clean-exit" | "launch-failed"

export interface OpenRequest {
  url: string
  frameName: string
  features: string
}

export interface Windows {
  /** Returns at once; commands wait until the window is there. */
  create(options: WindowOptions): ShellWindow
  all(): ShellWindow[]
  focused(): ShellWindow | undefined
}

/** Left, top, width, height, in true pixels of a window. */
export type Area = [x: number, y: number, width: number, height: number]

export interface ShellWindow {
  /** Names the window in this run only. */
  readonly id: number
  readonly isDestroyed: boolean
  readonly isVisible: boolean
  readonly isMinimised: boolean
  readonly isMaximised: boolean
  readonly isFullScreen: boolean
  readonly isFocused: boolean
  readonly bounds: Rectangle
  /** What the page shows now: a page of ours, a document made by the host, or nothing yet. */
  readonly content: "page" | "html" | "none"

  /**
   * Shows a page of the application, given by its path below the pages folder.
   * @param parameters replace those of the window's options from now on
   */
  loadPage(page: string, parameters?: Record<string, string>): Promise<void>
  /** Shows a document made by the host. It has no bridge; its links go to `onLink`. */
  loadHtml(html: string): Promise<void>
  /** Loads again what the window shows. */
  reload(): Promise<void>
  /** The system's number of the process that runs the page; nothing when that cannot be told. */
  processId(): Promise<number | undefined>

  setBounds(bounds: Partial<Rectangle>): void
  setMinimumSize(size: Size): void
  center(): void
  show(): void
  /** Shows the window without giving it the keyboard. */
  showInactive(): void
  focus(): void
  /** Minimises where the desktop cannot hide a window. */
  hide(): void
  minimise(): void
  maximise(): void
  restore(): void
  setFullScreen(on: boolean): void
  setAlwaysOnTop(on: boolean): void
  /** Leaves of a transparent window only these areas. */
  setOutline(areas: Area[]): void
  /**
   * Leaves a picture of a transparent window on the screen until its outline is set anew. While a window changes its
   * left edge, the browser draws the old picture at the wrong place.
   */
  holdPicture(): Promise<void>
  openDeveloperTools(): void
  closeDeveloperTools(): void
  readonly hasDeveloperTools: boolean

  /** Asks to close; a listener of `onCloseRequested` can stop it, and may ask again later. */
  close(): void
  /** Closes without asking. */
  destroy(): void

  /** Takes these keys before the page sees them. */
  setShortcuts(shortcuts: {shortcut: Shortcut; run(event: {isRepeat: boolean}): void}[]): void
  /** Decides on a window that the page opens: its options, or undefined to refuse. */
  decideOpenWindow(decide: (request: OpenRequest) => WindowOptions | undefined): void
  /** Runs an expression in the page and answers its value. */
  evaluate<Value>(expression: string): Promise<Value>

  readonly onCloseRequested: Event<[Preventable]>
  readonly onClosed: Event
  readonly onShown: Event
  readonly onMinimised: Event
  readonly onMaximised: Event
  readonly onRestored: Event
  readonly onFullScreenChanged: Event<[on: boolean]>
  readonly onFocused: Event
  readonly onBlurred: Event
  readonly onMoved: Event
  readonly onResized: Event
  readonly onUnresponsive: Event
  readonly onResponsive: Event
  readonly onPageGone: Event<[{reason: PageGoneReason; exitCode: number}]>
  readonly onPageLoaded: Event
  /** A document of ours is gone, for whatever reason; raised before the first message of the next one. */
  readonly onPageLeft: Event
  /** A link in a document of `loadHtml` was followed; nothing else happens. */
  readonly onLink: Event<[url: string]>
  /** The page tried to leave for a web, mail or telephone address, which does not happen. */
  readonly onExternalLink: Event<[url: string]>
  /** A window that this page opened with leave. */
  readonly onChildWindow: Event<[child: ShellWindow, request: OpenRequest]>
}

// ---------------------------------------------------------------------------------- page bridge

/** The host's end of `desktopBridge`. Only our own top-level pages reach it. */
export interface Bridge {
  /** Answers the requests of a channel. A second handler for it is a mistake and throws. */
  handle(channel: string, handler: (sender: ShellWindow, ...args: unknown[]) => unknown): () => void
  /** Hears the one-way messages of a channel. */
  on(channel: string, listener: (sender: ShellWindow, ...args: unknown[]) => void): () => void
  /** Sends a one-way message. It is kept for a page that does not listen yet. */
  send(window: ShellWindow, channel: string, ...args: unknown[]): void
}

/** What every page finds as `desktopBridge` before its first script runs. */
export interface DesktopBridge {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Returns the token that `off` takes. The listener's first argument is an event to be ignored. */
  on(channel: string, listener: (event: unknown, ...args: never[]) => void): string
  off(channel: string, token: string): void
  getParam(name: string): string | null
  getPathForFile(file: unknown): string
  spellcheck: {
    isMisspelled(word: string): boolean
    addToWhitelist(word: string): Promise<unknown>
    replaceWhitelist(words: string[]): Promise<unknown>
  }
}

// ---------------------------------------------------------------------------------- dialogs

export interface MessageBoxOptions {
  kind?: "none" | "info" | "question" | "warning" | "error"
  title?: string
  message: string
  detail?: string
  buttons: string[]
  /** Index of the button that Enter presses. Default 0. */
  defaultButton?: number
  /** Index answered by Escape and by closing the box. Default: the last button. */
  cancelButton?: number
}

export interface FileFilter {
  name: string
  /** Without dots; "*" for every file. */
  extensions: string[]
}

export interface SaveDialogOptions {
  title?: string
  /** Folder, or a file whose name is proposed. */
  startPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
}

export interface OpenDialogOptions extends SaveDialogOptions {
  multiple?: boolean
}

export type Language = "en" | "zh-CN"

export interface Look {
  language: Language
  /** "system" follows the desktop. */
  colorScheme: "light" | "dark" | "system"
  /** Those of the window, as CSS writes them; without them the shell's own. */
  colors?: LookColors
}

interface LookColors {
  ground: string
  /** Of what lies on the ground: fields and lists. */
  surface: string
  ink: string
  accent: string
}

/** How windows look and speak. */
export interface Looks {
  /** As the window's own look says; without one as the latest that any window was given, and at first like the desktop. */
  of(window?: ShellWindow): Look
  set(window: ShellWindow, look: Look): void
}

/** Windows that the shell draws. They look and speak like the window that asks, and belong to it. */
export interface Dialogs {
  readonly looks: Looks
  /** Answers the index of the pressed button. */
  showMessage(options: MessageBoxOptions, asker?: ShellWindow): Promise<number>
  pickFolder(options: OpenDialogOptions, asker?: ShellWindow): Promise<string | null>
  pickFiles(options: OpenDialogOptions, asker?: ShellWindow): Promise<string[] | null>
  /** Adds the filter's extension when the name has none, and asks before an existing file is chosen. */
  pickSavePath(options: SaveDialogOptions, asker?: ShellWindow): Promise<string | null>
}

// ---------------------------------------------------------------------------------- desktop

export interface Display {
  id: string
  isPrimary: boolean
  bounds: Rectangle
  /** Without panels and docks. */
  workArea: Rectangle
  scaleFactor: number
}

export interface NotificationOptions {
  title: string
  body: string
  silent?: boolean
}

export interface ShellNotification {
  readonly onShown: Event
  readonly onClicked: Event
  readonly onClosed: Event
  readonly onFailed: Event<[error: string]>
  close(): void
}

export interface TrayOptions {
  /** Path of a PNG file. */
  image: string
  tooltip: string
  menu: {label: string; run(): void}[]
  onClick(): void
}

export interface Desktop {
  displays(): Promise<Display[]>
  primaryDisplay(): Promise<Display>
  displayNearest(point: Point): Promise<Display>
  displayMatching(bounds: Rectangle): Promise<Display>
  /** A display came or went, or has more or less room beside the desktop's panels. */
  readonly onDisplaysChanged: Event
  pointerPosition(): Promise<Point>

  readText(): Promise<string>
  writeText(text: string): Promise<void>

  /** Opens a web, mail or telephone address with the user's own program. */
  openAddress(url: string): Promise<void>
  /** Opens a file or folder with its default program; answers the error's text, empty on success. */
  openPath(path: string): Promise<string>
  revealFile(path: string): Promise<void>

  notify(options: NotificationOptions): ShellNotification
  /** Whether there is a place that shows notifications. */
  canNotify(): Promise<boolean>
  /** False where the desktop has no place for tray icons; there is at most one icon. */
  showTrayIcon(options: TrayOptions): Promise<boolean>
  removeTrayIcon(): void
  /** Seconds since the last key or pointer input. */
  idleTime(): Promise<number>
}

// ---------------------------------------------------------------------------------- printing, secrets

export interface PrintSource {
  /** Path of an HTML file, or … */
  file?: string
  /** … the text of an HTML document. */
  html?: string
  /** An expression that runs in the document when that is laid out for paper. Its own scripts never run. */
  prepare?: string
}

export interface Printing {
  /** A4 with backgrounds, after images, fonts and layout are there, but never later than its limits. */
  toPdf(source: PrintSource, options?: {signal?: AbortSignal}): Promise<Uint8Array>
}

export interface Secrets {
  /** Whether the system keeps a key for us. Without one, nothing is ever stored in the clear. */
  isAvailable(): Promise<boolean>
  encrypt(text: string): Promise<Uint8Array>
  decrypt(data: Uint8Array): Promise<string>
}

export interface Spelling {
  /** The words that all pages accept beside the dictionary's; replaces the earlier list. */
  setWords(words: string[]): void
}
