import {readdir} from "node:fs/promises"
import {join} from "node:path"
import type {BackendType} from "@parcel/watcher"
import {type ChangeListener, type FolderChange, type FolderSubscription, TreeWatcher} from "./tree-watcher"

/** The means by which a system tells of changes in a folder. */
export function watcherBackend(platform: NodeJS.Platform = process.platform): BackendType {
  if (platform === "win32") return "windows"
  if (platform === "darwin") return "fs-events"
  if (platform === "linux") return "inotify"
  return "brute-force"
}

/** A folder that is moved in or renamed arrives as one change; what is in it follows here. */
async function withContents(changes: FolderChange[]): Promise<FolderChange[]> {
  const listed = new Set(changes.map(({path}) => path))
  const contents = async (folder: string): Promise<FolderChange[]> => {
    const entries = await readdir(folder, {withFileTypes: true}).catch(() => [])
    const found = await Promise.all(
      entries.map(async entry => {
        const path = join(folder, entry.name)
        const own: FolderChange[] = listed.has(path) ? [] : [{type: "create", path}]
        listed.add(path)
        return entry.isDirectory() ? [...own, ...(await contents(path))] : own
      }),
    )
    return found.flat()
  }
  const all: FolderChange[] = []
  for (const change of changes) {
    all.push(change)
    if (change.type === "create") all.push(...(await contents(change.path)))
  }
  return all
}

/**
 * Watches a folder and all below it. Rejects with the system's error when that is impossible.
 *
 * Linux has a watcher of its own: the library's overlooks what is in folders that appear with contents.
 */
export async function watchFolder(folder: string, listener: ChangeListener): Promise<FolderSubscription> {
  const backend = watcherBackend()
  if (backend === "inotify") return TreeWatcher.start(folder, listener)
  const {subscribe} = await import("@parcel/watcher")
  let last: Promise<void> = Promise.resolve()
  return subscribe(
    folder,
    (error, changes) => {
      if (error) listener(error, [])
      else last = last.then(async () => listener(null, await withContents(changes)))
    },
    {backend},
  )
}
