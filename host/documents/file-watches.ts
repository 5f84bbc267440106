import {type FSWatcher, watch} from "node:fs"
import {dirname} from "node:path"
import {childPath, pathKey} from "../../packages/core"
import {examineFile} from "../file-place"
import {logErrorEvent} from "../logging"
import type {DocumentSessions} from "./sessions"

/** A change makes several events: milliseconds between the first one and the look at the file. */
const GATHERING_MS = 20
/** Milliseconds between two looks at all files. */
const LOOK_MS = 2000

/** Differs when something has changed the file, or another one has its path. */
async function stampOf(path: string) {
  const file = await examineFile(path).catch(() => undefined)
  return file ? [file.dev, file.ino, file.size, file.mtimeNs, file.ctimeNs].join(":") : "none"
}

/**
 * Tells when the files of open documents change, wherever they lie. Each folder that holds some has one watch, for
 * speed. A look at the files from time to time finds what no watch tells of: a folder that went with the one around
 * it, a link that leads elsewhere, a drive in the network.
 */
export class FileWatches {
  private readonly folders = new Map<string, FSWatcher>()
  /** What the last look found, by the documents' paths. */
  private stamps = new Map<string, string>()
  /** Keys of files that a watch has told of. */
  private readonly told = new Set<string>()
  private timer?: NodeJS.Timeout

  /** @param refresh lets the documents at a path follow its file */
  constructor(
    private readonly sessions: DocumentSessions,
    private readonly refresh: (path: string) => Promise<void>,
  ) {}

  start() {
    this.sessions.observers.add(() => this.arm())
  }

  /** Watches the folders that hold open documents, and no others. */
  private arm() {
    const sessions = this.sessions.all()
    const folders = new Set(sessions.map(({key}) => dirname(key)))
    for (const folder of this.folders.keys()) if (!folders.has(folder)) this.leave(folder)
    for (const folder of folders) if (!this.folders.has(folder)) this.enter(folder)
    if (sessions.length) this.timer ??= setTimeout(() => this.look(), LOOK_MS).unref()
  }

  private enter(folder: string) {
    // There a watch keeps others from renaming the folders around it.
    if (process.platform === "win32") return
    try {
      const watcher = watch(folder, {persistent: false}, (_, name) => this.hear(folder, name))
      watcher.on("error", () => this.leave(folder))
      this.folders.set(folder, watcher)
    } catch {
      // It is gone, or has too many neighbours: the next look tries again.
    }
  }

  private leave(folder: string) {
    this.folders.get(folder)?.close()
    this.folders.delete(folder)
  }

  private hear(folder: string, name: string | null) {
    const isMeant = (key: string) =>
      name === null ? dirname(key) === folder : key === pathKey(childPath(folder, name))
    for (const {key} of this.sessions.all().filter(({key}) => isMeant(key))) {
      if (!this.told.size) setTimeout(() => this.followTold(), GATHERING_MS)
      this.told.add(key)
    }
  }

  private async followTold() {
    const keys = [...this.told]
    this.told.clear()
    await Promise.all(keys.map(key => this.follow(key)))
  }

  /** One file after the other: on a drive that has stopped answering, only one look hangs. */
  private async look() {
    const known = this.stamps
    this.stamps = new Map()
    for (const {key, state} of this.sessions.all()) {
      const {path} = state
      if (this.stamps.has(path)) continue
      const stamp = await stampOf(path)
      this.stamps.set(path, stamp)
      if (stamp === known.get(path)) continue
      // The watched folder may not be the one at its path any more.
      if (known.has(path)) this.leave(dirname(key))
      this.arm()
      await this.follow(path)
    }
    this.timer = undefined
    this.arm()
  }

  private follow(path: string) {
    return this.refresh(path).catch(error => logErrorEvent("documents.external.failed", error))
  }
}
