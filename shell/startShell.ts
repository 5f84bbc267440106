/*
 * Creates bridge, windows, browser control, application and desktop, and links them through
 * callbacks, because some are needed before they exist. External links that a page reports come in
 * through the bridge and are handed to the window that sent them. The X connection is opened on
 * the first request, and its promise is shared from then on.
 */
import {readFileSync} from "node:fs"
import {join} from "node:path"
import {pathToFileURL} from "node:url"
import {type ApplicationOptions, ShellApplication} from "./application/application"
import {PageBridge} from "./bridge/bridge"
import {shellChannels} from "./bridge/messages"
import {BrowserControl} from "./browser/control"
import {ShellDesktop} from "./desktop/desktop"
import type {Shell} from "./types"
import {BrowserWindows} from "./windows/windows"
import {XDisplay} from "./x11/display"

/** Connects to the X server when it is first needed. */
function connectOnce() {
  let connection: Promise<XDisplay | undefined> | undefined
  return () => {
    // The promise is stored and not its result, so calls made while it connects share one attempt.
    // A failure becomes undefined and is stored as well.
    connection ??=
      process.platform === "linux" && process.env.DISPLAY
        ? XDisplay.connect().catch(() => undefined)
        : Promise.resolve(undefined)
    return connection
  }
}

/** Puts the shell together. Nothing runs yet: `app.acquireLock` and `app.start` follow. */
export function startShell(options: ApplicationOptions): Shell {
  const script = (name: string) =>
    readFileSync(join(options.resources, "host", "inject", `${name}.js`), "utf8")
  // With the slash at the end, relative addresses resolve inside this folder; without it they
  // would resolve beside it.
  const pages = `${pathToFileURL(join(options.resources, "pages")).href}/`

  const bridge = new PageBridge(window => windows.get(window.id)?.pageLeft.emit())
  const windows = new BrowserWindows({
    pages,
    scripts: {bridge: script("bridge"), guard: script("guard")},
    bridgeAddress: window => bridge.address(window),
    workArea: async bounds => (await desktop.displayMatching(bounds)).workArea,
  })
  const browser: BrowserControl = new BrowserControl(() => app, windows, bridge)
  const app: ShellApplication = new ShellApplication(options, windows.allClosed.event, browser)
  const desktop = new ShellDesktop({
    isHeadless: () => browser.isHeadless,
    x11: connectOnce(),
    fromBrowser: async () => undefined,
    memory: () => join(app.folders.userData, "displays.json"),
  })
  bridge.on(shellChannels.externalLink, (sender, url) => windows.get(sender.id)?.followExternal(url))

  return {app, windows, bridge, desktop} as unknown as Shell
}
