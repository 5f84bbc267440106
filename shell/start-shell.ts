/*
 * Builds the parts of the shell and wires them to one another. Bridge, windows, browser control,
 * application and desktop depend on each other in a circle, so many of them get callbacks that
 * look up a part when called instead of the part itself. On Linux one X connection serves both the
 * desktop and the search for windows; connection and finder are made on demand and forgotten
 * together.
 */
import {readFileSync} from "node:fs"
import {join} from "node:path"
import {pathToFileURL} from "node:url"
import {type ApplicationOptions, ShellApplication} from "./application/application"
import {PageBridge} from "./bridge/bridge"
import {shellChannels} from "./bridge/messages"
import {BrowserControl} from "./browser/control"
import {ShellDesktop} from "./desktop/desktop"
import {ShellDialogs} from "./dialogs/dialogs"
import {BrowserPrinting} from "./printing/printing"
import {KeyStoreSecrets} from "./secrets/secrets"
import {PageSpelling} from "./spelling"
import type {Shell} from "./types"
import {BrowserWindows} from "./windows/windows"
import {XDisplay} from "./x11/display"
import {XWindowFinder} from "./x11/window-hints"

/**
 * The connection to the X server and what finds our windows there, made when they are first needed, and again when the
 * server has ended.
 */
function connectOnce(className: string) {
  let display: Promise<XDisplay | undefined> | undefined
  let finder: Promise<XWindowFinder | undefined> | undefined
  // Both go together, since a finder works on the connection it was started with; the next call
  // makes them anew. Answering undefined lets this stand as a catch handler.
  const forget = (): undefined => {
    display = undefined
    finder = undefined
  }
  const connect = async () => {
    // This undefined stays stored, as nothing calls forget here. A connection that fails below is
    // forgotten instead, so the next call tries again.
    if (process.platform !== "linux" || !process.env.DISPLAY) return undefined
    const x = await XDisplay.connect().catch(() => undefined)
    if (x) x.ended.event(forget)
    else forget()
    return x
  }
  const x11 = () => (display ??= connect())
  const find = async () => {
    const x = await x11()
    return x && XWindowFinder.start(x, className).catch(forget)
  }
  return {x11, xWindows: () => (finder ??= find())}
}

/** Puts the shell together. Nothing runs yet: `app.acquireLock` and `app.start` follow. */
export function startShell(options: ApplicationOptions) {
  const script = (name: string) =>
    readFileSync(join(options.resources, "shell", "inject", `${name}.js`), "utf8")
  const pages = `${pathToFileURL(options.resources).href}/`

  // The callback names windows, which is declared further down. That works only because it runs
  // later: called during construction, it would throw.
  const bridge = new PageBridge(window => windows.get(window.id)?.emitters.pageLeft.emit())
  const {x11, xWindows} = connectOnce(options.name)
  const windows = new BrowserWindows({
    pages,
    icon: options.icon && pathToFileURL(options.icon).href,
    scripts: {bridge: script("bridge"), guard: script("guard"), frameKeys: script("frame-keys")},
    bridgeAddress: window => bridge.address(window),
    workArea: async bounds => (await desktop.displayMatching(bounds)).workArea,
    xWindows,
  })
  // The written types of browser and app are needed: each initialiser refers to the other, and
  // TypeScript cannot infer types around such a circle.
  const browser: BrowserControl = new BrowserControl(() => app, windows, bridge, `${pages}shell/blank.html`)
  const app: ShellApplication = new ShellApplication(
    options,
    windows.allClosed.event,
    windows.activated.event,
    browser,
  )
  const desktop = new ShellDesktop({
    applicationName: options.name,
    page: () => browser.helper,
    isHeadless: () => browser.isHeadless,
    x11,
    fromBrowser: () => browser.displays(),
    // Looked up at each call, because setUserDataFolder may still move the folder after the
    // desktop is made.
    memory: () => join(app.folders.userData, "displays.json"),
  })
  const dialogs = new ShellDialogs({app, windows, bridge, desktop, canBeName: options.canBeName})
  bridge.on(shellChannels.externalLink, (sender, url) => windows.get(sender.id)?.followExternal(url))

  bridge.handle(shellChannels.filePaths, (sender, batch) => windows.get(sender.id)?.filePaths(Number(batch)))

  const printing = new BrowserPrinting(() => browser.programOptions())
  const secrets = new KeyStoreSecrets(options.name)
  const spelling = new PageSpelling(windows, bridge)
  return {app, windows, bridge, desktop, dialogs, printing, secrets, spelling} satisfies Shell
}
