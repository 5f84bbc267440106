import {resolve} from "node:path"
import * as shellChannels from "../../packages/core/channels/shell"
import * as channels from "../../packages/core/channels/window"
import type {Shell} from "../../shell"
import type {Ipc} from "../ipc"
import type {ApplicationWindows} from "./application-windows"
import {openExternal} from "./external"

export function registerWindowIpc({ipc, windows}: {ipc: Ipc; windows: ApplicationWindows}) {
  ipc.on(channels.minimize, sender => sender.minimise())
  ipc.on(channels.maximize, sender => (sender.isMaximised ? sender.restore() : sender.maximise()))
  ipc.handle(channels.close, async sender => {
    if (windows.has(sender)) await windows.hidden.hide(sender)
    else sender.close()
  })
  ipc.on(channels.openWindow, (_sender, options) => {
    windows.createMainWindow(options).catch(error => console.error(error))
  })
  ipc.handle(channels.openWindowIds, () => windows.identities())
}

export interface ShellIpcOptions {
  shell: Shell
  ipc: Ipc
  /** The address of a page of the maker's website, as the user's region has it. */
  websiteAddress(path: string): Promise<string>
}

export function registerShellIpc({shell: {desktop}, ipc, websiteAddress}: ShellIpcOptions) {
  ipc.handle(shellChannels.openWebsite, async (_sender, path = "") => {
    if (typeof path !== "string" || !/^[a-zA-Z0-9/-]*$/.test(path)) throw new Error("Invalid website path")
    await desktop.openAddress(await websiteAddress(path))
  })
  ipc.on(shellChannels.openExternal, (_sender, url) => openExternal(desktop, url))
  ipc.handle(shellChannels.openPath, (_sender, path) => desktop.openPath(resolve(path)))
  ipc.handle(shellChannels.showItemInFolder, async (_sender, path) => {
    await desktop.revealFile(resolve(path))
    return true as const
  })
}
