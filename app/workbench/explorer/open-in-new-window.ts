import {findContainingRoot} from "../../../packages/core"
import type {NewWindowOptions} from "../../../packages/core/channels/window"
import {fsApi, windowApi} from "../../services"
import {useAppStore, useRecentOpenStore} from "../../stores"

/**
 * Both write the state file before they ask for the window: the new window opens the first recent folder
 * that it finds there.
 */
export async function openFolderInNewWindow(folder: string): Promise<void> {
  useRecentOpenStore().setCurrentDir(folder)
  await useAppStore().saveState()
  windowApi.newWindow({windowRetrive: true})
}

export async function openFileInNewWindow(
  file: string,
  place: Pick<NewWindowOptions, "screenX" | "screenY"> = {},
  {restoreWindow}: {restoreWindow?: boolean} = {},
): Promise<void> {
  const parent = await fsApi.dirname(file)
  const recent = useRecentOpenStore()
  const root = findContainingRoot(file, recent.recentDirs)
  recent.setCurrentFile(file)
  recent.setCurrentDir(root ?? parent)
  await useAppStore().saveState()
  windowApi.newWindow({windowRetrive: restoreWindow ?? root !== null, openFile: file, ...place})
}
