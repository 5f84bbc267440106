import {join} from "node:path"
import type {Shell, ShellWindow} from "../../shell"
import {texts} from "./texts"

/** Windows that their close button has put away, and the tray icon that brings them back. */
export class HiddenWindows {
  /** The one hidden last comes last. */
  private readonly hidden = new Set<ShellWindow>()
  private trayIcon: Promise<boolean> | undefined

  constructor(private readonly shell: Shell) {}

  /** Hides the window where there is a place to call it back from, and minimises it elsewhere. */
  async hide(window: ShellWindow) {
    if (this.hidden.has(window)) return
    this.hidden.add(window)
    const comeBack = () => {
      for (const stop of stops) stop()
      this.hidden.delete(window)
      if (!this.hidden.size) this.removeTrayIcon()
    }
    const stops = [window.onShown, window.onRestored, window.onClosed].map(event => event(comeBack))
    const hasIcon = process.platform !== "darwin" && (await this.ensureTrayIcon(window))
    if (!this.hidden.has(window)) return // it came back meanwhile, or is gone
    if (process.platform === "darwin" || (process.platform === "win32" && hasIcon)) window.hide()
    else window.minimise()
  }

  /** Brings a window back, the last one by default. Answers whether there was one to bring back. */
  restore(window = [...this.hidden].at(-1)): boolean {
    if (!window || !this.hidden.has(window) || window.isDestroyed) return false
    if (window.isMinimised) window.restore()
    window.show()
    return true
  }

  private ensureTrayIcon(window: ShellWindow): Promise<boolean> {
    this.trayIcon ??= this.showTrayIcon(window).then(isShown => {
      if (!isShown) this.trayIcon = undefined
      return isShown
    })
    return this.trayIcon
  }

  private async showTrayIcon(window: ShellWindow) {
    const {app, desktop, dialogs} = this.shell
    const {show, quit} = texts[dialogs.looks.of(window).language]
    try {
      return await desktop.showTrayIcon({
        image: join(app.folders.resources, "host", "tray-icon.png"),
        tooltip: "Folivant",
        menu: [
          {label: show, run: () => this.restore()},
          {label: quit, run: () => app.quit()},
        ],
        onClick: () => this.restore(),
      })
    } catch (error) {
      console.error("Could not create the Folivant tray icon", error)
      return false
    }
  }

  private removeTrayIcon() {
    this.trayIcon = undefined
    this.shell.desktop.removeTrayIcon()
  }
}
