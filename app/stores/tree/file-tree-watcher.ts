import {isHiddenPath, isPathWithin, toForwardSlashes} from "../../../packages/core"
import type {WatchEvent} from "../../../packages/core/channels/files"
import {fsApi} from "../../services"
import type {FolderWatch} from "../../services/clients/files"
import {FileNode, pruneUnsupportedFiles, walkNodes} from "./file-node"
import type {FileTreeManager} from "./file-tree-manager"
import {readFileTree} from "./read-file-tree"

/** Milliseconds in which events are gathered, so that thousands of files are a few changes of the tree. */
const GATHER_DELAY = 16
/** Milliseconds in which requests to read everything anew are joined. */
const RESYNC_DELAY = 80
/** Milliseconds that a caller waits for a watch to begin. */
const START_TIMEOUT = 3000

export interface FileTreeWatcherOptions {
  /** Reads the whole tree anew. */
  onResync?: () => unknown
  onDelete?: (path: string) => void
  onRestore?: (path: string) => void
  /** Default: every file. */
  isSupported?: (path: string) => boolean
  /** Called for every event that is not about hidden files. */
  onEvent?: () => void
}

type FileEvent = Exclude<WatchEvent, {event: "error"}>

const watchedEvents = ["addFile", "addDir", "delFile", "delDir", "change", "error"]

/** A folder that appeared and is being read, with what was deleted meanwhile. */
interface FolderReading {
  deleted: Set<string>
}

/**
 * Keeps a tree in step with the disk. It may watch before the tree is there: `attach` then applies what has
 * happened since.
 */
export class FileTreeWatcher {
  /** Whether the host reports changes of the folder. */
  isWatching = false

  private watch?: FolderWatch
  private manager?: FileTreeManager
  private events: FileEvent[] = []
  private gathering?: ReturnType<typeof setTimeout>
  private resync?: ReturnType<typeof setTimeout>
  private readonly readings = new Set<FolderReading>()

  constructor(
    readonly root: string,
    private readonly options: FileTreeWatcherOptions = {},
  ) {}

  /** Settles when the folder is watched, or after a while; rejects when it cannot be watched. */
  async start() {
    await this.stop()
    const handle = (event: WatchEvent) => this.receive(event)
    this.watch = fsApi.watchDir(this.root, Object.fromEntries(watchedEvents.map(name => [name, handle])))
    const {started} = this.watch
    let isLate = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const timeout = new Promise<void>(resolve => {
      timer = setTimeout(() => {
        isLate = true
        resolve()
      }, START_TIMEOUT)
    })
    const watching = started.then(() => {
      this.isWatching = true
      if (isLate) this.requestResync("late-watch")
    })
    // A failure after the time limit reaches nobody any more.
    watching.catch(() => {})
    try {
      await Promise.race([watching, timeout])
    } finally {
      clearTimeout(timer)
    }
  }

  /** Gives the tree to keep up to date. */
  attach(manager: FileTreeManager) {
    this.manager = manager
    this.gather()
  }

  /** Keeps the changes from now on for the next tree. */
  detach() {
    clearTimeout(this.gathering)
    this.gathering = undefined
    this.manager = undefined
  }

  async stop() {
    clearTimeout(this.gathering)
    clearTimeout(this.resync)
    this.gathering = this.resync = undefined
    this.events = []
    this.isWatching = false
    const {watch} = this
    this.watch = undefined
    await watch?.().catch(error => console.warn("[fs-watch] could not end the watch", error))
  }

  requestResync(reason: string) {
    const {onResync} = this.options
    if (!onResync) {
      console.warn("[fs-watch] resync requested but no handler", reason)
      return
    }
    this.resync ??= setTimeout(() => {
      this.resync = undefined
      onResync()
    }, RESYNC_DELAY)
  }

  // ------------------------------------------------------------------------------ events

  private receive({event, path, error}: {event?: unknown; path?: unknown; error?: unknown}) {
    if (event === "error") {
      console.error("[fs-watch] error", error)
      this.isWatching = false
      this.options.onEvent?.()
      this.requestResync("watcher-error")
      return
    }
    // Other folders that the window watches report here too.
    if (typeof path !== "string" || !isPathWithin(path, this.root) || isHiddenPath(path)) return
    this.options.onEvent?.()
    if (!watchedEvents.includes(event as string)) {
      console.warn("[fs-watch] unknown event", event)
      this.requestResync("unknown-event")
      return
    }
    this.events.push({event, path: toForwardSlashes(path)} as FileEvent)
    this.gather()
  }

  private gather() {
    if (!this.manager || !this.events.length) return
    this.gathering ??= setTimeout(() => {
      this.gathering = undefined
      this.apply(this.events.splice(0))
    }, GATHER_DELAY)
  }

  /** Applies events as one change: first what went away, then what is there in the end. */
  private apply(events: FileEvent[]) {
    const manager = this.manager!
    const {onDelete, onRestore, isSupported = () => true} = this.options
    const deleted = new Set<string>()
    const added = new Map<string, FileNode>()
    for (const {event, path} of events) {
      if (event === "change") continue
      const isFolder = event === "addDir" || event === "delDir"
      const isKnownFolder = event === "delFile" && manager.findNode(path)?.isDirectory
      if (!isFolder && !isKnownFolder && !isSupported(path)) continue
      if (event === "delFile" || event === "delDir") {
        onDelete?.(path)
        deleted.add(path)
        added.delete(path)
        for (const reading of this.readings) reading.deleted.add(path)
      } else {
        onRestore?.(path)
        added.set(path, isFolder ? FileNode.folder(path) : FileNode.file(path))
        for (const reading of this.readings) reading.deleted.delete(path)
      }
    }
    if (deleted.has(manager.getRoot().path)) this.requestResync("root deleted")
    manager.removePaths(deleted)
    const nodes = [...added.values()]
    const newFolders = this.addFolders(nodes.filter(node => node.isDirectory))
    this.askForHomes(manager.addNodes(nodes.filter(node => !node.isDirectory)).homeless)
    for (const {path} of newFolders)
      if (!newFolders.some(outer => outer.path !== path && isPathWithin(path, outer.path)))
        void this.fill(path)
  }

  /** Folders may come together with the folders that hold them. */
  private addFolders(folders: FileNode[]): FileNode[] {
    const {added, homeless} = this.manager!.addNodes(folders)
    if (homeless.length && added.length) return [...added, ...this.addFolders(homeless)]
    this.askForHomes(homeless)
    return added
  }

  /** The tree misses the folders of these nodes: it is not what the disk holds. */
  private askForHomes([first]: FileNode[]) {
    if (first) this.requestResync(`add ${first.path}`)
  }

  /** Watchers report just the top of a folder that was moved here, and may miss the first files of a new one. */
  private async fill(path: string) {
    const {manager} = this
    const reading: FolderReading = {deleted: new Set()}
    this.readings.add(reading)
    try {
      const folder = await readFileTree(path)
      if (this.manager !== manager || !manager!.findNode(path)) return
      this.merge(folder)
      manager!.removePaths(reading.deleted)
    } catch {
      // It is gone again, which has its own event.
    } finally {
      this.readings.delete(reading)
    }
  }

  private merge(folder: FileNode) {
    const {isSupported = () => true, onRestore} = this.options
    const children = folder.children.filter(child => pruneUnsupportedFiles(child, isSupported))
    const added = new Set(this.manager!.addNodes(children).added)
    for (const child of children) {
      if (added.has(child)) for (const {path} of walkNodes(child)) onRestore?.(path)
      else if (child.isDirectory) this.merge(child)
    }
  }
}
