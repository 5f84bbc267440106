import {existsSync, type FSWatcher, watch} from "node:fs"
import {readdir, stat} from "node:fs/promises"
import {basename, dirname, join, normalize, sep} from "node:path"
import {hasCode, isMissing, runJobs} from "../../packages/core"
import {type Entry, readFolder} from "../read-folder"
import {entriesOf} from "./entries"

/** "link": a link to a folder. */
export type PathKind = "dir" | "file" | "link"

export interface FolderChange {
  type: "create" | "update" | "delete"
  path: string
  /** What is there, when the watcher has just seen it. Never told of links. */
  kind?: PathKind
}

/** Takes an error or the changes of one moment; folders come before what is in them. */
export type ChangeListener = (error: Error | null, changes: FolderChange[]) => void

export interface FolderSubscription {
  unsubscribe(): Promise<void>
}

interface WatchedFolder {
  /** None where the root's sees it all. */
  watcher?: FSWatcher
  /** What is in the folder: whether each name is a folder. */
  entries: Map<string, boolean>
  /** Tells the folder from another one that has taken its path. */
  identity: string
}

/** Inodes are used again at once. */
const identify = (folder: string) =>
  stat(folder, {bigint: true}).then(({dev, ino, birthtimeNs}) => `${dev}:${ino}:${birthtimeNs}`)

/** Windows tells of a folder and all below it in one watch, and lets nobody rename a folder that has its own. */
const SEES_BELOW = process.platform === "win32"

/**
 * Linux drops events when many thousands wait, and its library keeps that to itself. After this many it is worth a
 * look whether the folders still hold what we know.
 */
const STORM = 2000
/** Milliseconds from then to the look. */
const STORM_TIME = 500

/** Folders that are listed at the same time: others want to read files meanwhile. */
const MAX_FOLDERS = 20

const kindOf = (entry: Entry): PathKind | undefined =>
  entry.isDirectory() ? "dir" : entry.isFile() ? "file" : undefined

/**
 * Watches a folder, and if wanted all below it but not behind links. Folders that appear are watched before they are
 * listed, so that nothing in them is missed, however fast it was made.
 */
export class TreeWatcher implements FolderSubscription {
  private readonly folders = new Map<string, WatchedFolder>()
  /** Names that the system reported, by folder; true when an entry came or went, not only its content. */
  private reported = new Map<string, Map<string, boolean>>()
  private isExamining = false
  private isClosed = false
  private events = 0
  /** The system has said that it kept changes to itself. */
  private hasMissed = false
  private look?: NodeJS.Timeout

  private constructor(
    private readonly root: string,
    private readonly listener: ChangeListener,
    private readonly isDeep: boolean,
  ) {}

  /** Rejects with the system's error when the folder cannot be watched. */
  static async start(root: string, listener: ChangeListener, {isDeep = true} = {}) {
    const tree = new TreeWatcher(normalize(root), listener, isDeep)
    try {
      await tree.enter(tree.root)
    } catch (error) {
      tree.leave(tree.root)
      throw error
    }
    return tree
  }

  async unsubscribe() {
    this.isClosed = true
    clearTimeout(this.look)
    this.leave(this.root)
  }

  /**
   * Watches a folder and what is below it.
   * @param found takes what is there
   */
  private enter(folder: string, found?: FolderChange[]): Promise<void> {
    if (!(folder === this.root || this.isDeep)) return Promise.resolve()
    const jobs: (() => Promise<void>)[] = []
    const addJob = (path: string) =>
      jobs.push(async () => {
        const subfolders = await this.enterOne(path, found)
        if (this.isDeep) subfolders.forEach(addJob)
      })
    addJob(folder)
    return runJobs(jobs, MAX_FOLDERS)
  }

  /** Watches a folder, lists what is in it, and answers the folders among that. */
  private async enterOne(folder: string, found?: FolderChange[]): Promise<string[]> {
    try {
      const identity = await identify(folder)
      if (this.isClosed) return []
      const watcher = SEES_BELOW && folder !== this.root ? undefined : this.watch(folder)
      this.folders.get(folder)?.watcher?.close()
      const entries = new Map<string, boolean>()
      this.folders.set(folder, {watcher, entries, identity})
      const subfolders: string[] = []
      for (const [name, entry] of await readFolder(folder)) {
        const isFolder = entry.isDirectory()
        entries.set(name, isFolder)
        if (!isFolder && !found) continue
        const path = join(folder, name)
        found?.push({type: "create", path, kind: kindOf(entry)})
        if (isFolder) subfolders.push(path)
      }
      return subfolders
    } catch (error) {
      // A folder that we may not read, or that is gone again, has nothing to show.
      if (folder === this.root || !(isMissing(error) || hasCode(error, "EACCES", "EPERM"))) throw error
      return []
    }
  }

  private watch(folder: string): FSWatcher {
    const watcher = watch(folder, {recursive: SEES_BELOW && this.isDeep}, (event, name) => {
      if (name === null) {
        this.hasMissed = true
        this.lookLater()
        return
      }
      const path = join(folder, name)
      this.report(dirname(path), basename(path), event)
    })
    // The system has ended this watch, as Windows does when the folder is deleted or its drive fails.
    watcher.on("error", () => {
      this.leave(this.root)
      this.hasMissed = true
      this.lookLater()
    })
    return watcher
  }

  private leave(folder: string) {
    for (const [path, {watcher}] of this.folders)
      if (path === folder || path.startsWith(folder + sep)) {
        watcher?.close()
        this.folders.delete(path)
      }
  }

  private report(folder: string, name: string, event: "rename" | "change") {
    if (++this.events >= STORM) this.lookLater()
    this.note(folder, name, event === "rename")
  }

  private lookLater() {
    this.look ??= setTimeout(() => this.lookEverywhere(), STORM_TIME)
  }

  private note(folder: string, name: string, cameOrWent: boolean) {
    const names = this.reported.get(folder) ?? new Map<string, boolean>()
    this.reported.set(folder, names.set(name, cameOrWent || names.get(name) === true))
    if (!this.isExamining) {
      this.isExamining = true
      setImmediate(() => this.examineReported())
    }
  }

  /** Finds what came and went without an event. */
  private async lookEverywhere() {
    const {hasMissed} = this
    this.events = 0
    this.hasMissed = false
    this.look = undefined
    if (!this.folders.size) await this.enter(this.root).catch(() => {}) // it may be gone
    for (const [folder, {entries}] of [...this.folders]) {
      const names = new Set(await readdir(folder).catch((): string[] => []))
      for (const name of new Set([...names, ...entries.keys()]))
        if (names.has(name) !== entries.has(name)) this.note(folder, name, true)
    }
    // Changes within files can't be told from here.
    if (this.isClosed) return
    if (hasMissed) this.listener(new Error("The system has kept changes to itself"), [])
    else this.listener(null, [{type: "update", path: this.root, kind: "dir"}])
  }

  private async examineReported() {
    while (this.reported.size && !this.isClosed) {
      const reported = [...this.reported]
      this.reported = new Map()
      try {
        const changes = await Promise.all(
          reported.map(async ([folder, names]) => {
            const entries = await entriesOf(folder, [...names.keys()])
            const found = [...names].map(([name, cameOrWent]) =>
              this.examine(folder, name, cameOrWent, entries.get(name)),
            )
            return (await Promise.all(found)).flat()
          }),
        )
        if (!this.isClosed && changes.some(found => found.length)) this.listener(null, changes.flat())
      } catch (error) {
        if (!this.isClosed) this.listener(error as Error, [])
      }
    }
    this.isExamining = false
  }

  /** A folder that only got other rights or times is reported like one that came. */
  private async isReplaced(folder: string): Promise<boolean> {
    const known = this.folders.get(folder)?.identity
    return known !== undefined && known !== (await identify(folder).catch(() => ""))
  }

  private async examine(
    folder: string,
    name: string,
    cameOrWent: boolean,
    entry: Entry | undefined,
  ): Promise<FolderChange[]> {
    const path = join(folder, name)
    const isFolder = entry?.isDirectory()
    const kind = entry && kindOf(entry)
    const watched = this.folders.get(folder)
    if (!watched) return []
    const {entries} = watched
    const wasFolder = entries.get(name)
    // The end of the folder itself arrives under its own name.
    const isOwnName = folder === this.root && name === basename(folder)
    if (isOwnName && !entry && !existsSync(folder)) return [{type: "delete", path: folder}]
    const isAnother =
      wasFolder !== undefined &&
      isFolder !== undefined &&
      (wasFolder !== isFolder || (wasFolder && cameOrWent && (await this.isReplaced(path))))

    const changes: FolderChange[] = []
    if (wasFolder !== undefined && (isFolder === undefined || isAnother)) {
      entries.delete(name)
      if (wasFolder) this.leave(path)
      changes.push({type: "delete", path})
    }
    if (isFolder !== undefined && (wasFolder === undefined || isAnother)) {
      entries.set(name, isFolder)
      changes.push({type: "create", path, kind})
      if (isFolder) await this.enter(path, changes).catch(error => this.listener(error, []))
    } else if (isFolder === false) changes.push({type: "update", path, kind})
    return changes
  }
}
