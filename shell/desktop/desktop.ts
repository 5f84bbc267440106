import type {Desktop, NotificationOptions, ShellNotification, TrayOptions} from "../types"
import type {XDisplay} from "../x11/display"
import {openAddress, openPath, revealFile} from "./openWith"
import {Screen, type ScreenSources} from "./screen"

export interface DesktopSources extends ScreenSources {
  x11(): Promise<XDisplay | undefined>
}

export class ShellDesktop extends Screen implements Desktop {
  readonly openAddress = openAddress
  readonly openPath = openPath
  readonly #x11: DesktopSources["x11"]

  constructor(sources: DesktopSources) {
    super(sources)
    this.#x11 = sources.x11
  }

  revealFile(path: string) {
    return revealFile(path, async () => false)
  }

  async readText(): Promise<string> {
    throw new Error("Not there yet")
  }
  async writeText(_text: string) {
    throw new Error("Not there yet")
  }
  notify(_options: NotificationOptions): ShellNotification {
    throw new Error("Not there yet")
  }
  async showTrayIcon(_options: TrayOptions) {
    return false
  }
  removeTrayIcon() {}

  async idleTime() {
    const x = await this.#x11()
    return x ? (await x.idleTime()) / 1000 : 0
  }
}
