import * as documents from "../../../packages/core/channels/documents"
import * as desktopWindow from "../../../packages/core/channels/window"
import {ask, getBridge, requester, sender, subscriber, tell} from "../bridge"
import type {WindowDocuments} from "../documents/window-documents"

/** Plugins know the window's identity as `windowId`. The host's own number of a window is another thing. */
interface OpenWindowOptions extends Omit<desktopWindow.NewWindowOptions, "identity"> {
  windowId?: desktopWindow.NewWindowOptions["identity"]
}

const openWindow = ({windowId: identity, ...options}: OpenWindowOptions = {}) =>
  tell(getBridge(), desktopWindow.openWindow, {...options, identity})

export const windowApi = {
  minimize: sender(desktopWindow.minimize),
  /** Maximises, or restores a maximised window. */
  maximize: sender(desktopWindow.maximize),
  /** The host hides an application window and closes any other. */
  close: requester(desktopWindow.close),
  newWindow: openWindow,
  openWindow,
  /** The identity that names this window's record in its workspace. */
  getWindowId(): string {
    const id = getBridge().getParam("window-id")
    if (!id) throw new Error("Missing window-id")
    return id
  },
  /** Whether the window brings back what it showed before. */
  getWindowIsRetrive: () => getBridge().getParam("window-retrive") === "true",
  getOpenFile: () => getBridge().getParam("open-file"),
  /** The workspace that the window opens first, if it was told one. */
  getOpenFolder: () => getBridge().getParam("open-folder") || undefined,
  /** Tells the host of the window's workspace, which the window comes back with. */
  showsFolder: sender(desktopWindow.showsFolder),
}

/** The host passes on the shortcut that closes the active tab. */
export const onCloseTabShortcut = (callback: () => void) =>
  subscriber(desktopWindow.closeTab)(() => callback())

/** Files that the desktop or a second start of the application asks to open. */
export const onApplicationOpenFiles = subscriber(desktopWindow.openFiles)

/** Tells the host that a window takes preparation requests, even while it has no document open. */
export async function setDocumentRendererReady(record?: WindowDocuments): Promise<void> {
  await ask((record?.bridge ?? getBridge)(), documents.ready)
}

/** A parameter that the host gave to this page, or null. */
export const getPageParameter = (name: keyof desktopWindow.WindowParameters): string | null => {
  try {
    return getBridge().getParam(name)
  } catch {
    return null
  }
}
