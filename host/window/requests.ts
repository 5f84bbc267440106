/*
 * Connects requests from the pages to the window and desktop code. One function serves the
 * channels that act on windows, the other those that open websites, files and folders. The
 * handlers keep no state: they check or adapt the arguments and pass them on.
 */
import {resolve} from "node:path"
import {websiteUrl} from "../../config/folivant-services"
import * as shellChannels from "../../packages/core/channels/shell"
import * as channels from "../../packages/core/channels/window"
import type {Desktop} from "../../shell"
import type {Ipc} from "../ipc"
import type {RegionStore} from "../region"
import type {ApplicationWindows} from "./application-windows"
import {openExternal, openFile} from "./external"

export function registerWindowIpc({ipc, windows}: {ipc: Ipc; windows: ApplicationWindows}) {
  ipc.serve(channels, {
    minimize: window => window.minimise(),
    maximize: window => (window.isMaximised ? window.restore() : window.maximise()),
    async close(window) {
      // The application's own windows are put away rather than closed, so their pages live on;
      // other windows really close.
      if (windows.has(window)) await windows.hidden.hide(window)
      else window.close()
    },
    openWindow(_, options) {
      // Not awaited: the request is answered before the window exists, and a failure is only
      // logged.
      windows.createMainWindow(options).catch(error => console.error(error))
    },
    showsFolder: (window, folder) => windows.showsFolder(window, folder),
    openWindowIdentities: () => windows.identities(),
  })
}

interface ShellIpcOptions {
  ipc: Ipc
  desktop: Desktop
  networkRegion: Pick<RegionStore, "currentRegion">
}

export function registerShellIpc({ipc, desktop, networkRegion}: ShellIpcOptions) {
  ipc.serve(shellChannels, {
    async openWebsite(_, path = "") {
      // Letters, digits, "/" and "-" pass, as does the empty default; "docs/start" is accepted,
      // while "a?b" and "../a" throw.
      if (typeof path !== "string" || !/^[a-zA-Z0-9/-]*$/.test(path)) throw new Error("Invalid website path")
      const address = new URL(websiteUrl(path))
      address.searchParams.set("source", networkRegion.currentRegion() === "china" ? "china" : "global")
      await desktop.openAddress(address.href)
    },
    openExternal: (_, url) => openExternal(desktop, url),
    openPath: (_, path) => openFile(desktop, resolve(path)),
    async showItemInFolder(_, path) {
      await desktop.revealFile(resolve(path))
      return true as const
    },
  })
}
