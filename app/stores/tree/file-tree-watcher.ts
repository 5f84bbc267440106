import {type FilePath, isHiddenPath, isPathWithin, toFilePath} from "../../../packages/core"
import type {WatchEvent} from "../../../packages/core/channels/files"
import {fsApi} from "../../services"
import type {FolderWatch} from "../../services/clients/files"
import {FileNode} from "./file-node"
import type {FileTreeManager} from "./file-tree-manager"

/** Milliseconds in which events are gathered, so that thousands of files are a few changes of the tree. */
const GATHER_DELAY = 16
/** The same while more than so many come at a time: each change costs as much as the tree is large. */
const STORM_DELAY = 250
const STORM = 200
/** Milliseconds in which requests to read everything anew are joined. */
const RESYNC_DELAY = 80
/** Milliseconds that a caller waits for a watch to begin. */
const START_TIMEOUT = 3000

export interface FileTreeWatcherOptions {
  /** Reads the whole tree anew. */
  onResync?: () => unknown
  onDelete?: (path: string) => void
  onRestore?: (path: string) => void
  /** Called for every new file or folder before the tree has it. */
  onAdd?: (node: FileNode) => void
  /** Default: every file. */
  isSupported?: (path: string) => boolean
  /** Called for every event that is not about hidden files. */
  onEvent?: () => void
}

type FileEvent = Exclude<WatchEvent, {event: "error"}>

const watchedEvents = ["addFile", "addDir", "delFile", "delDir", "change", "error"]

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
  /** Of the last change to the tree. */
  private eventCount = 0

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

  private receive({
    event,
    path,
    isLink,
    error,
  }: {
    event?: unknown
    path?: unknown
    isLink?: unknown
    error?: unknown
  }) {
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
    this.events.push({event, path: toFilePath(path), isLink} as FileEvent)
    this.gather()
  }

  private gather() {
    if (!this.manager || !this.events.length) return
    this.gathering ??= setTimeout(
      () => {
        this.gathering = undefined
        this.eventCount = this.events.length
        this.apply(this.events.splice(0))
      },
      this.eventCount > STORM ? STORM_DELAY : GATHER_DELAY,
    )
  }

  /** Applies events as one change: first what went away, then what is there in the end. */
  private apply(events: FileEvent[]) {
    const manager = this.manager!
    const {onDelete, onRestore, onAdd, isSupported = () => true} = this.options
    const deleted = new Set<FilePath>()
    const added = new Map<string, FileNode>()
    for (const {event, path, isLink} of events) {
      if (event === "delFile" || event === "delDir") {
        onDelete?.(path)
        deleted.add(path)
        added.delete(path)
      } else if (event === "addDir" || (event === "addFile" && isSupported(path))) {
        onRestore?.(path)
        const node = event === "addDir" ? FileNode.folder(path) : FileNode.file(path)
        if (isLink && node.isDirectory) node.isLazy = true
        added.set(path, node)
      }
    }
    if (deleted.has(manager.getRoot().path)) this.requestResync("root deleted")
    manager.removePaths(deleted)
    const nodes = [...added.values()]
    for (const node of nodes) onAdd?.(node)
    this.addFolders(nodes.filter(node => node.isDirectory))
    this.askForHomes(manager.addNodes(nodes.filter(node => !node.isDirectory)).homeless)
  }

  /** Folders may come together with the folders that hold them. */
  private addFolders(folders: FileNode[]) {
    const {added, homeless} = this.manager!.addNodes(folders)
    if (homeless.length && added.length) this.addFolders(homeless)
    else this.askForHomes(homeless)
  }

  /** The tree misses the folders of these nodes: it is not what the disk holds. */
  private askForHomes([first]: FileNode[]) {
    if (first) this.requestResync(`add ${first.path}`)
  }
}
