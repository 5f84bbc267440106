import {access, readdir} from "node:fs/promises"
import {join} from "node:path"
import type {BackendType} from "@parcel/watcher"
import {watchDrives} from "./drives"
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

/** Linux has a watcher of its own: the library's overlooks what is in folders that appear with contents. */
async function subscribeTo(folder: string, listener: ChangeListener): Promise<FolderSubscription> {
  const backend = watcherBackend()
  if (backend === "inotify") return TreeWatcher.start(folder, listener)
  await access(folder) // the library doesn't say that a folder is missing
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

/** Watches a folder without those in it. */
export const watchSingleFolder = (folder: string, listener: ChangeListener): Promise<FolderSubscription> =>
  TreeWatcher.start(folder, listener, {isDeep: false})

/**
 * Watches a folder and all below it. Rejects with the system's error when that is impossible. The watch goes on when
 * a drive is ejected and plugged in again, which the listener learns as an error: it may have missed anything.
 */
export async function watchFolder(folder: string, listener: ChangeListener): Promise<FolderSubscription> {
  let subscription: FolderSubscription | undefined = await subscribeTo(folder, listener)
  let isOver = false
  const end = async () => {
    const last = subscription
    subscription = undefined
    await last?.unsubscribe()
  }
  const stopWatchingDrives = await watchDrives(folder, async () => {
    await end()
    // Without its drive the folder may be gone; whoever still wants it asks again when it is back.
    subscription = await subscribeTo(folder, listener).catch(() => undefined)
    if (isOver) await end()
    else listener(new Error("A drive was mounted or ejected"), [])
  })
  return {
    async unsubscribe() {
      isOver = true
      stopWatchingDrives()
      await end()
    },
  }
}
