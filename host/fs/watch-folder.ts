import {opendir, readdir} from "node:fs/promises"
import {join} from "node:path"
import type {BackendType, SubscribeCallback} from "@parcel/watcher"
import {watchDrives} from "./drives"
import {type ChangeListener, type FolderChange, type FolderSubscription, TreeWatcher} from "./tree-watcher"

/** The means by which a system tells of changes in a folder. */
export function watcherBackend(platform: NodeJS.Platform = process.platform): BackendType {
  if (platform === "win32") return "windows"
  if (platform === "darwin") return "fs-events"
  if (platform === "linux") return "inotify"
  return "brute-force"
}

/** The system tells of what has come at most this much later than we see it, in milliseconds. */
const LATEST = 10_000

/**
 * A folder that is moved in or renamed arrives as one change; this adds what is in it. Where somebody fills the folder
 * meanwhile, the system tells of that too, after we have seen it: such an entry may have changed, but is no new one.
 */
function contentsAdder() {
  const seen = new Set<string>()
  let forgetting: NodeJS.Timeout | undefined

  async function contents(folder: string, arriving: Set<string>): Promise<FolderChange[]> {
    const entries = await readdir(folder, {withFileTypes: true}).catch(() => [])
    const found = await Promise.all(
      entries.map(async entry => {
        const path = join(folder, entry.name)
        const own: FolderChange[] = arriving.has(path) || seen.has(path) ? [] : [{type: "create", path}]
        if (own.length) seen.add(path)
        return entry.isDirectory() ? [...own, ...(await contents(path, arriving))] : own
      }),
    )
    return found.flat()
  }

  return async (changes: FolderChange[]): Promise<FolderChange[]> => {
    clearTimeout(forgetting)
    forgetting = setTimeout(() => seen.clear(), LATEST).unref()
    const arriving = new Set(changes.map(({path}) => path))
    const all: FolderChange[][] = []
    for (const change of changes) {
      const {type, path} = change
      if (type === "delete") seen.clear() // what was in it may come back
      if (type === "create" && seen.has(path)) all.push([{...change, type: "update"}])
      else all.push([change], type === "create" ? await contents(path, arriving) : [])
    }
    return all.flat()
  }
}

let lastTurn: Promise<unknown> = Promise.resolve()

/** The library crashes the process where one of its watches begins while another one ends. */
function inTurn<Result>(act: () => Promise<Result>): Promise<Result> {
  const turn = lastTurn.then(act)
  lastTurn = turn.catch(() => {})
  return turn
}

/** A Mac's own watch, which only the library doesn't interrupt whenever another folder is watched too. */
async function subscribeOnMac(folder: string, listener: ChangeListener): Promise<FolderSubscription> {
  await (await opendir(folder)).close() // the library doesn't say in the system's words what is wrong
  const {subscribe} = await import("@parcel/watcher")
  const withContents = contentsAdder()
  let last: Promise<void> = Promise.resolve()
  const hear: SubscribeCallback = (error, changes) => {
    if (error) listener(error, [])
    else last = last.then(async () => listener(null, await withContents(changes)))
  }
  const subscription = await inTurn(() => subscribe(folder, hear, {backend: "fs-events"}))
  return {unsubscribe: () => inTurn(() => subscription.unsubscribe())}
}

const subscribeTo = (folder: string, listener: ChangeListener): Promise<FolderSubscription> =>
  process.platform === "darwin" ? subscribeOnMac(folder, listener) : TreeWatcher.start(folder, listener)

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
