import type {BlockFolding} from "../../../../editor/api"
import {
  isOnForeignMachine,
  isRecord,
  pathKey,
  toForwardSlashes,
  withoutTrailingSeparators,
} from "../../../../packages/core"
import {fsApi, userStateApi} from "../../../services"
import {WorkspaceStateFile} from "./workspace-state-file"

/** Keys of the blocks that the user folded; a key that is missing is open. */
type FoldMap = Record<string, true>

interface RegistryEntry {
  path: string
  dev?: number
  ino?: number
  /** The host's id of the document when it was last open. */
  sessionId?: string
  updatedAt: number
}

/** Milliseconds between the last change and its write to the database. */
const SAVE_DELAY = 180
const MIGRATION = "block-folds-v1"

const isFoldMap = (value: unknown): value is FoldMap => isRecord(value)
/** The workspace may come from elsewhere, with paths on machines that nobody here knows. */
const isEntryOf =
  (workspace: string) =>
  (value: unknown): value is RegistryEntry =>
    isRecord(value) && typeof value.path === "string" && !isOnForeignMachine(value.path, [workspace])

interface FileIdentity {
  dev: number
  ino: number
}

async function fileIdentity(path: string): Promise<FileIdentity | undefined> {
  try {
    const {dev, ino} = await fsApi.stat(path)
    return Number.isFinite(dev) && Number.isFinite(ino) && (dev || ino) ? {dev, ino} : undefined
  } catch (error) {
    console.error("Could not read file identity; falling back to the registered path", error)
    return undefined
  }
}

/** What a workspace remembers of its files: who they are, and which of their blocks are folded. */
export class WorkspaceFolds {
  readonly registry: WorkspaceStateFile<RegistryEntry>
  readonly folds: WorkspaceStateFile<FoldMap>
  private byPath = new Map<string, FoldMap>()
  private readonly ids = new Map<string, string>()
  /** The files that were opened here, by their ids. The registry gets those with folds: it is written as a whole. */
  private readonly opened = new Map<string, RegistryEntry>()
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>()

  constructor(readonly root: string) {
    const folder = `${withoutTrailingSeparators(root)}/.folivant`
    this.registry = new WorkspaceStateFile(
      folder,
      "file-registry.json",
      "Could not save workspace file registry",
      isEntryOf(root),
    )
    this.folds = new WorkspaceStateFile(
      folder,
      "block-folds.json",
      "Could not save block fold state",
      isFoldMap,
    )
  }

  /** The path below the workspace, or undefined outside it. */
  private async relative(path: string): Promise<string | undefined> {
    const relative = toForwardSlashes(await fsApi.relative(this.root, path))
    return !relative || relative === ".." || relative.startsWith("../") ? undefined : relative
  }

  async load() {
    const [, , stored, isMigrated] = await Promise.all([
      this.registry.load(),
      this.folds.load(),
      userStateApi.loadBlockFolds(this.root),
      userStateApi.hasMigration(this.root, MIGRATION),
    ])
    for (const [relative, folds] of Object.entries(stored))
      this.byPath.set(pathKey(`${this.root}/${relative}`), folds as FoldMap)
    // The file wins over the database, but only a file that could be read.
    if (this.folds.wasReadable && this.registry.wasReadable) await this.replaceStored()
    if (!isMigrated) await userStateApi.markMigration(this.root, MIGRATION, "block-folds.json-v1")
    return this
  }

  private async replaceStored() {
    const entries = Object.entries(this.registry.files)
    if (!entries.length) return
    const replacement: Record<string, FoldMap> = {}
    for (const [id, {path}] of entries) {
      const relative = path ? await this.relative(path) : undefined
      if (!relative) continue
      const folded = Object.entries(this.folds.files[id] ?? {}).filter(([, isFolded]) => isFolded === true)
      if (folded.length) {
        replacement[relative] = Object.fromEntries(folded)
        this.byPath.set(pathKey(path), replacement[relative])
      } else this.byPath.delete(pathKey(path))
    }
    await userStateApi.replaceBlockFolds(this.root, replacement)
  }

  /** The lasting id of a file: it outlives renames and moves, also those made by other programs. */
  async resolveFileId(path: string, sessionId?: string): Promise<string> {
    const key = pathKey(path)
    const cached = this.ids.get(key)
    if (cached) return cached
    const identity = await fileIdentity(path)
    const id = (await this.findId(key, identity, sessionId)) ?? crypto.randomUUID()
    for (const [other, known] of this.ids) if (known === id) this.ids.delete(other)
    this.ids.set(key, id)

    this.opened.set(id, {
      path: toForwardSlashes(path),
      ...identity,
      ...(sessionId && {sessionId}),
      updatedAt: Date.now(),
    })
    if (this.hasFolds(id, path)) this.register(id)
    return id
  }

  private register(id: string) {
    const entry = this.opened.get(id)
    if (!entry) return // forgotten
    const before = this.registry.files[id]
    this.registry.files[id] = entry
    const isSame =
      before && (["path", "dev", "ino", "sessionId"] as const).every(name => before[name] === entry[name])
    if (!isSame) this.registry.saveSoon(id)
  }

  private async findId(key: string, identity: FileIdentity | undefined, sessionId: string | undefined) {
    const entries = Object.entries({...this.registry.files, ...Object.fromEntries(this.opened)})
    const find = (test: (entry: RegistryEntry) => boolean) => entries.find(([, entry]) => test(entry))?.[0]
    const bySession = sessionId && find(entry => entry.sessionId === sessionId)
    if (bySession) return bySession
    // Systems hand a deleted file's inode to the next new file at once: a match counts only when the recorded
    // path no longer holds that file's successor.
    if (identity)
      for (const [id, entry] of entries) {
        if (entry.dev !== identity.dev || entry.ino !== identity.ino) continue
        if (pathKey(entry.path) === key || !(await fsApi.exists(entry.path))) return id
        const recorded = await fileIdentity(entry.path)
        if (recorded?.dev === entry.dev && recorded.ino === entry.ino) return id
      }
    return find(entry => pathKey(entry.path) === key)
  }

  hasFolds = (id: string, path: string) => Boolean(this.byPath.get(pathKey(path)) ?? this.folds.files[id])

  foldingFor(id: string, path: string): BlockFolding {
    const key = pathKey(path)
    return {
      isCollapsed: block => this.byPath.get(key)?.[block] === true || this.folds.files[id]?.[block] === true,
      setCollapsed: (block, collapsed) => {
        const folds = {...this.byPath.get(key), ...this.folds.files[id]}
        if (collapsed) folds[block] = true
        else delete folds[block]
        if (Object.keys(folds).length) {
          this.folds.files[id] = folds
          this.byPath.set(key, folds)
        } else {
          delete this.folds.files[id]
          this.byPath.delete(key)
        }
        this.register(id)
        this.folds.saveSoon(id)
        this.storeSoon(path)
      },
    }
  }

  private storeSoon(path: string) {
    const key = pathKey(path)
    clearTimeout(this.timers.get(key))
    const store = async () => {
      this.timers.delete(key)
      try {
        const relative = await this.relative(path)
        if (relative) await userStateApi.saveBlockFolds(this.root, relative, this.byPath.get(key) ?? {})
      } catch (error) {
        console.error("Could not save block folds to SQLite", error)
      }
    }
    this.timers.set(key, setTimeout(store, SAVE_DELAY))
  }

  async forget(path: string) {
    const key = pathKey(path)
    const id =
      this.ids.get(key) ??
      Object.entries(this.registry.files).find(([, entry]) => pathKey(entry.path) === key)?.[0]
    if (!id) return
    clearTimeout(this.timers.get(key))
    this.timers.delete(key)
    this.ids.delete(key)
    this.opened.delete(id)
    this.byPath.delete(key)
    delete this.registry.files[id]
    delete this.folds.files[id]
    this.registry.saveSoon(id)
    this.folds.saveSoon(id)
    const relative = await this.relative(path)
    if (relative) await userStateApi.removeBlockFolds(this.root, relative).catch(() => {})
  }

  dispose() {
    for (const timer of this.timers.values()) clearTimeout(timer)
  }
}
