/** Application windows: their frame, and what the desktop asks of them. */
import {event, notice, request} from "../channel"
import type {FilePath} from "../file-path"

export interface NewWindowOptions {
  /** Names the window's record in its workspace, also after a restart. Default: a new one. */
  identity?: string | number
  /** Restores the window's previous record. */
  windowRetrive?: boolean
  openFile?: string
  /** The workspace. Default: the folder opened last. */
  folder?: string
  /** A point of the screen near which the window appears. */
  screenX?: number
  screenY?: number
}

/** What an application page reads with `desktopBridge.getParam`. */
export interface WindowParameters {
  "window-id": string
  "window-retrive": "true" | "false"
  /** Path of the file to open first, possibly empty. */
  "open-file": string
  /** Path of the workspace; empty for the folder opened last. */
  "open-folder": string
  /** Milliseconds since the epoch. */
  "startup-started-at": string
  /** "system": the desktop draws title bar and borders; the page draws no window buttons and no drag strips. */
  "window-frame": "system" | "none"
  /** "true" in the window that takes the place of a failed one: it runs no plugin that the user has installed. */
  "only-shipped-plugins": "true" | "false"
  /** The addresses of the online services, as JSON. */
  services: string
}

export const minimize = notice<[]>("window/minimize")
/** Maximises, or restores a maximised window. */
export const maximize = notice<[]>("window/maximize")
/** Hides an application window; closes any other. */
export const close = request<[], void>("window/close")
export const openWindow = notice<[options?: NewWindowOptions]>("window/openWindow")
/** The window's workspace is another one now. */
export const showsFolder = notice<[folder: string]>("window/showsFolder")
/** The identities of all application windows that are open, or come back from the last run. */
export const openWindowIdentities = request<[], string[]>("window/openWindowIdentities")

export const closeTab = event<[]>("window/closeTab")
/** Linux: whether the window is maximised or full screen. */
export const edgeToEdge = event<[on: boolean]>("window/edgeToEdge")
/** Absolute paths that the desktop or a second start asks to open, possibly none. */
export const openFiles = event<[paths: FilePath[]]>("window/openFiles")
