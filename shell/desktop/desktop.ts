/*
 * Offers an application the desktop around it: notifications, clipboard, tray icon, file manager
 * and idle time, on top of what it inherits about displays. On Linux, notifications and the tray
 * icon go through the message bus; elsewhere notifications go through the browser's page, and
 * there is no tray icon. The page is asked for anew at each use, because the browser behind it may
 * change. The place for notifications is looked up once and shared, while the tray icon lives
 * exactly as long as its own bus connection.
 */
import {resolve} from "node:path"
import {pathToFileURL} from "node:url"
import type {HelperPage} from "../browser/helper-page"
import {SessionBus} from "../dbus/session-bus"
import type {Desktop, NotificationOptions, TrayOptions} from "../types"
import {busNotifications, type NotificationPlace, notify, pageNotifications} from "./notifications"
import {openAddress, openPath, revealFile} from "./open-with"
import {Screen, type ScreenSources} from "./screen"
import {readPixels, showTrayIcon} from "./tray-icon"

interface DesktopSources extends ScreenSources {
  applicationName: string
  /** The running browser's helper. */
  page(): HelperPage
}

const fileManager = {
  service: "org.freedesktop.FileManager1",
  path: "/org/freedesktop/FileManager1",
  interface: "org.freedesktop.FileManager1",
}

export class ShellDesktop extends Screen implements Desktop {
  readonly openAddress = openAddress
  readonly openPath = openPath
  readonly #sources: DesktopSources
  /**
   * A promise rather than its result, so that calls made during the lookup share it.
   */
  #notifications?: Promise<NotificationPlace>
  /** The bus connection that holds the tray icon. */
  #trayIcon?: SessionBus

  constructor(sources: DesktopSources) {
    super(sources)
    this.#sources = sources
  }

  revealFile(path: string) {
    // The callback answers whether a file manager took the item; on false, revealFile opens the
    // folder instead.
    return revealFile(resolve(path), async item => {
      try {
        const bus = await SessionBus.connect()
        // "ass" is a list of strings and one more string. The connection serves this call alone
        // and is closed whether or not it succeeds.
        await bus
          .call(fileManager, "ShowItems", "ass", [pathToFileURL(item).href], "")
          .finally(() => bus.close())
        return true
      } catch {
        return false // no file manager that can select a file
      }
    })
  }

  readText() {
    return this.#sources.page().evaluate<string>("navigator.clipboard.readText()")
  }

  /**
   * JSON turns the text into a literal of the evaluated expression, so quotes and line breaks
   * arrive unchanged.
   */
  async writeText(text: string) {
    await this.#sources.page().evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
  }

  notify(options: NotificationOptions) {
    this.#notifications ??= this.#findNotifications()
    return notify(options, this.#notifications)
  }

  /**
   * Keeps the place it finds for later notifications. Outside Linux it answers true without asking
   * the browser.
   */
  async canNotify() {
    try {
      this.#notifications ??= this.#findNotifications()
      await this.#notifications
      return true
    } catch {
      return false
    }
  }

  async #findNotifications() {
    if (process.platform !== "linux") return pageNotifications(() => this.#sources.page())
    try {
      return await busNotifications(await SessionBus.connect(), this.#sources.applicationName)
    } catch (error) {
      // Runs after an await, hence after the caller has stored this promise; clearing the field
      // makes the next call search again.
      this.#notifications = undefined // the desktop may start its service later
      throw error
    }
  }

  async showTrayIcon(options: TrayOptions) {
    // The former icon goes first, so a failure below leaves none at all.
    this.removeTrayIcon()
    if (process.platform !== "linux") return false
    let bus: SessionBus | undefined
    try {
      bus = await SessionBus.connect()
      const pixels = await readPixels(
        expression => this.#sources.page().evaluate(expression),
        pathToFileURL(options.image).href,
      )
      await showTrayIcon(bus, this.#sources.applicationName, pixels, options)
      // Kept only once the icon is shown; until then the catch block closes the connection.
      this.#trayIcon = bus
      return true
    } catch {
      bus?.close()
      return false
    }
  }

  removeTrayIcon() {
    this.#trayIcon?.close()
    this.#trayIcon = undefined
  }

  /**
   * Turns the X server's thousandths into whole units: 4500 becomes 4.5. Without an X display it
   * answers 0, as if the user were active.
   */
  async idleTime() {
    const x = await this.#sources.x11()
    return x ? (await x.idleTime()) / 1000 : 0
  }
}
