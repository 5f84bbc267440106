/*
 * Opens a folder or a file in another window. Both ways first record the place among the recent
 * ones and wait until the state is saved; only then do they ask for the window.
 */
import {findContainingRoot} from "../../../packages/core"
import type {NewWindowOptions} from "../../../packages/core/channels/window"
import {fsApi, windowApi} from "../../services"
import {useAppStore, useRecentOpenStore} from "../../stores"

export async function openFolderInNewWindow(folder: string): Promise<void> {
  useRecentOpenStore().setCurrentDir(folder)
  await useAppStore().saveState()
  windowApi.newWindow({folder, windowRetrive: true})
}

export async function openFileInNewWindow(
  file: string,
  place: Pick<NewWindowOptions, "screenX" | "screenY"> = {},
  {restoreWindow}: {restoreWindow?: boolean} = {},
): Promise<void> {
  const parent = await fsApi.dirname(file)
  const recent = useRecentOpenStore()
  const root = findContainingRoot(file, recent.recentDirs)
  const folder = root ?? parent
  recent.setCurrentFile(file)
  recent.setCurrentDir(folder)
  await useAppStore().saveState()
  // An explicit false for restoreWindow counts too, for ?? passes over null and undefined only.
  windowApi.newWindow({folder, windowRetrive: restoreWindow ?? root !== null, openFile: file, ...place})
}
