import {basename, dirname, join} from "node:path"
import {toFilePath} from "../../packages/core"
import type {WatchEvent, WatchEventName} from "../../packages/core/channels/files"
import type {ShellWindow} from "../../shell"
import {logErrorEvent, logEvent} from "../logging"
import type {Entry} from "../read-folder"
import {isTemporaryName} from "../temporary-file"
import {entriesOf} from "./entries"
import {linkTarget} from "./link-target"
import type {FolderChange, FolderSubscription, PathKind} from "./tree-watcher"
import {watcherBackend, watchFolder} from "./watch-folder"

/** Changes are gathered this long, counted from the first one. */
const GATHERING_MS = 60
/** A change as young as this may be half of one (created, not yet written): it waits for the next batch, once. */
const SETTLING_MS = 15
const COUNT_LOG_INTERVAL_MS = 30_000
/** With more changes than this it is quicker to look after all open documents in the folder. */
const FEW_CHANGES = 20

/** A link to a file, or to nothing, counts as a file. */
async function kindOf(path: string, entry: Entry): Promise<PathKind> {
  if (!entry.isSymbolicLink()) return entry.isDirectory() ? "dir" : "file"
  const target = await linkTarget(path)
  return target?.isDirectory() ? "link" : "file"
}

/** Answers what is at each path now; nothing for those that are gone. */
async function examine(changes: FolderChange[]): Promise<Map<string, PathKind>> {
  const found = new Map<string, PathKind>()
  /** Names whose kind nobody knows yet, by folder. */
  const unknown = new Map<string, Set<string>>()
  for (const {type, path, kind} of changes) {
    const names = unknown.get(dirname(path)) ?? new Set()
    if (type !== "delete" && kind) {
      found.set(path, kind)
      names.delete(basename(path))
    } else {
      found.delete(path)
      unknown.set(dirname(path), names.add(basename(path)))
    }
  }
  const look = async ([folder, names]: [string, Set<string>]) => {
    for (const [name, entry] of await entriesOf(folder, [...names])) {
      const path = join(folder, name)
      found.set(path, await kindOf(path, entry))
    }
  }
  await Promise.all([...unknown].map(look))
  return found
}

interface GatheredChange extends FolderChange {
  at: number
  hasWaited?: boolean
}

interface WatchEntry {
  folder: string
  /** Shared by all who ask for the folder, also while it is being set up. */
  subscription: Promise<FolderSubscription>
  windows: Map<ShellWindow, () => void>
  gathered: GatheredChange[]
  /** Batches are reported one after the other: a later one must not overtake an earlier one. */
  flushed: Promise<void>
  timer?: NodeJS.Timeout
  received: number
  countLoggedAt: number
}

/** Hears of changes in all watched folders. */
export interface FileObserver {
  fileChanged(path: string): void
  /** Changes in the folder may have been missed. */
  folderChanged(folder: string): void
  /** No window watches the folder any more. */
  folderLeft(folder: string): void
}

interface FolderWatchesOptions {
  /** Lets open documents follow a change on disk; settles before the windows hear of it. */
  refresh(path: string): Promise<void>
  send(window: ShellWindow, event: WatchEvent): void
  observer?: FileObserver
  watch?: typeof watchFolder
}

/** One recursive watch a folder, whose events go to every window that asked for it. */
export class FolderWatches {
  private readonly entries = new Map<string, WatchEntry>()
  /** Tells a deleted folder from a deleted file; for paths that were reported before. */
  private readonly kinds = new Map<string, PathKind>()
  private readonly watch: typeof watchFolder

  constructor(private readonly options: FolderWatchesOptions) {
    this.watch = options.watch ?? watchFolder
  }

  /** Settles when the folder is being watched; rejects, for all who wait, when it cannot be. */
  async watchDirectory(folder: string, window: ShellWindow) {
    let entry = this.entries.get(folder)
    if (entry) console.info("[fsApi] already listening:", folder)
    else entry = this.open(folder)
    if (!entry.windows.has(window)) {
      const leave = () => void this.unwatch(folder, window)
      const stops = [window.onClosed(leave), window.onPageLeft(leave)]
      entry.windows.set(window, () => {
        for (const stop of stops) stop()
      })
    }
    await entry.subscription
  }

  /** Other windows that watch the folder go on hearing of it. */
  unwatch(folder: string, window: ShellWindow) {
    const entry = this.entries.get(folder)
    if (entry) this.forgetWindow(entry, window)
    return this.releaseWatch(folder)
  }

  private forgetWindow({windows}: WatchEntry, window: ShellWindow) {
    windows.get(window)?.()
    windows.delete(window)
  }

  /** Stops a watch that no window needs any more. Answers whether it did. */
  releaseWatch(folder: string): boolean {
    const entry = this.entries.get(folder)
    if (!entry) return false
    this.dropClosedWindows(entry)
    if (entry.windows.size) return false
    this.entries.delete(folder)
    clearTimeout(entry.timer)
    entry.subscription.then(subscription => subscription.unsubscribe()).catch(() => {})
    this.options.observer?.folderLeft(folder)
    logEvent("info", "fs.watch.disposed")
    console.info("[fsApi] stop watch:", folder)
    return true
  }

  private open(folder: string): WatchEntry {
    const backend = watcherBackend()
    console.info("[fsApi] start watch:", folder, backend)
    const entry: WatchEntry = {
      folder,
      subscription: this.watch(folder, (error, changes) => this.receive(entry, error, changes)),
      windows: new Map(),
      gathered: [],
      flushed: Promise.resolve(),
      received: 0,
      countLoggedAt: -COUNT_LOG_INTERVAL_MS,
    }
    this.entries.set(folder, entry)
    entry.subscription.then(
      () => {
        logEvent("info", "fs.watch.armed", {message: basename(folder), stage: backend})
        // Documents that are open already may have missed changes.
        void this.refresh(folder)
        this.options.observer?.folderChanged(folder)
      },
      () => {
        if (this.entries.get(folder) === entry) this.entries.delete(folder)
        for (const window of entry.windows.keys()) this.forgetWindow(entry, window)
      },
    )
    return entry
  }

  private dropClosedWindows(entry: WatchEntry) {
    for (const window of entry.windows.keys()) if (window.isDestroyed) entry.windows.delete(window)
  }

  private receive(entry: WatchEntry, error: Error | null, changes: FolderChange[]) {
    if (this.entries.get(entry.folder) !== entry) {
      logEvent("info", "fs.watch.orphan_events", {count: changes.length})
      return
    }
    if (error) {
      logEvent("error", "fs.watch.error", {message: error.message})
      // What was missed may concern any document in the folder.
      void this.refresh(entry.folder).then(() => this.send(entry, {event: "error", error: error.message}))
      return
    }
    const at = performance.now()
    for (const change of changes) entry.gathered.push({...change, at})
    this.scheduleFlush(entry)

    entry.received += changes.length
    if (at - entry.countLoggedAt < COUNT_LOG_INTERVAL_MS) return
    logEvent("info", "fs.watch.events", {count: entry.received})
    entry.received = 0
    entry.countLoggedAt = at
  }

  private scheduleFlush(entry: WatchEntry) {
    if (!entry.gathered.length) return
    entry.timer ??= setTimeout(() => {
      entry.timer = undefined
      entry.flushed = entry.flushed
        .then(() => this.flush(entry))
        .catch(error => logErrorEvent("fs.watch.error", error))
    }, GATHERING_MS)
  }

  private async flush(entry: WatchEntry) {
    this.dropClosedWindows(entry)
    if (!entry.windows.size) {
      logEvent("info", "fs.watch.flush_no_windows")
      this.releaseWatch(entry.folder)
      return
    }
    const changes = this.takeSettled(entry).filter(({path}) => !isTemporaryName(basename(path)))
    this.scheduleFlush(entry)
    if (!changes.length) return

    logEvent("info", "fs.watch.dispatch", {count: changes.length})
    await this.letDocumentsFollow(entry, changes)

    const paths = (type: FolderChange["type"]) =>
      new Set(changes.filter(change => change.type === type).map(({path}) => path))
    const [created, updated, deleted] = [paths("create"), paths("update"), paths("delete")]
    for (const path of created) updated.delete(path)
    const kinds = await examine(changes)

    // An editor that replaces a file deletes it and writes it again: the file has changed.
    const restored = [...deleted].filter(path => kinds.get(path) === "file")
    for (const path of restored) deleted.delete(path)
    for (const path of deleted) {
      const event = (this.kinds.get(path) ?? "file") === "file" ? "delFile" : "delDir"
      this.send(entry, {event, path: toFilePath(path)})
      this.kinds.delete(path)
    }
    // What is gone again is left out; its deletion is reported on its own.
    for (const path of created) {
      const kind = kinds.get(path)
      if (kind) this.sendPresent(entry, kind === "file" ? "addFile" : "addDir", path, kind)
    }
    for (const path of [...updated, ...restored])
      if (kinds.get(path) === "file") this.sendPresent(entry, "change", path, "file")
    this.releaseWatch(entry.folder)
  }

  /** Takes all changes but those of paths that are still being worked on, and of what is in such folders. */
  private takeSettled(entry: WatchEntry): GatheredChange[] {
    const now = performance.now()
    const waited = new Set(entry.gathered.filter(change => change.hasWaited).map(({path}) => path))
    const unsettled = new Set(
      entry.gathered
        .filter(({path, at}) => now - at < SETTLING_MS && !waited.has(path))
        .map(({path}) => path),
    )
    const waits = (path: string): boolean =>
      unsettled.has(path) || (path.length > entry.folder.length && waits(dirname(path)))
    const taken: GatheredChange[] = []
    const waiting: GatheredChange[] = []
    for (const change of entry.gathered)
      if (waits(change.path)) waiting.push({...change, hasWaited: true})
      else taken.push(change)
    entry.gathered = waiting
    return taken
  }

  private async letDocumentsFollow(entry: WatchEntry, changes: FolderChange[]) {
    const paths = new Set(changes.map(({path}) => path))
    await Promise.all(
      (paths.size > FEW_CHANGES ? [entry.folder] : [...paths]).map(path => this.refresh(path)),
    )
  }

  private refresh(path: string) {
    return this.options.refresh(path).catch(error => {
      logEvent("error", "fs.watch.error", {message: String(error)})
    })
  }

  private sendPresent(entry: WatchEntry, event: WatchEventName, place: string, kind: PathKind) {
    this.kinds.set(place, kind)
    const path = toFilePath(place)
    this.send(entry, kind === "link" ? {event, path, isLink: true} : {event, path})
  }

  private send(entry: WatchEntry, event: WatchEvent) {
    const {observer} = this.options
    if (event.event === "error") observer?.folderChanged(entry.folder)
    else observer?.fileChanged(event.path)
    this.dropClosedWindows(entry)
    for (const window of entry.windows.keys())
      try {
        this.options.send(window, event)
      } catch {
        console.warn("[fsApi] send", event.event, "failed")
        this.forgetWindow(entry, window)
      }
  }
}
