import {resolveCodeFileLanguage} from "../../../editor/code"
import {baseName, isMarkdownFile, normalizeWorkspaceRoot} from "../../../packages/core"

interface ListedFile {
  path: string
  name: string
}

/** A file of the workspace as sessions know it. */
export interface KnownFile extends ListedFile {
  id: string
  /** After the root, with "/" separators. */
  relativePath: string
}

export interface FileSources {
  /** The workspace folder; empty when there is none. */
  root(): string
  files(): ListedFile[]
}

export const isTextDocument = ({name}: ListedFile) =>
  isMarkdownFile(name) || resolveCodeFileLanguage(name) !== undefined

/**
 * The workspace's files under ids of their own, which hold until the window goes to another folder. Files that
 * only a search has found count too.
 */
export class WorkspaceFiles {
  private lastRoot = ""
  private readonly idByKey = new Map<string, string>()
  private readonly found = new Map<string, ListedFile>()

  constructor(private readonly sources: FileSources) {}

  /** Every known file, in the order of the tree. */
  list(): KnownFile[] {
    const root = this.sources.root()
    if (root !== this.lastRoot) {
      this.lastRoot = root
      this.idByKey.clear()
      this.found.clear()
    }
    if (!root) return []
    const start = `${normalizeWorkspaceRoot(root)}/`
    const files = new Map<string, KnownFile>()
    const add = ({path, name}: ListedFile) => {
      const key = normalizeWorkspaceRoot(path)
      if (!key.startsWith(start)) return
      const relativePath = path.slice(start.length).replaceAll("\\", "/")
      if (relativePath.split("/").includes("..")) return
      files.set(key, {id: this.idOf(key), path, name, relativePath})
    }
    for (const file of this.sources.files()) add(file)
    for (const file of this.found.values()) add(file)
    return [...files.values()]
  }

  find(id: string): KnownFile | undefined {
    return this.list().find(file => file.id === id)
  }

  /** The ids of files that a search has found, by their relative paths. */
  identify(relativePaths: string[]): Map<string, string> {
    const root = this.sources.root().replace(/\/$/, "")
    const known = new Set(this.list().map(({path}) => normalizeWorkspaceRoot(path)))
    const ids = new Map<string, string>()
    for (const relativePath of relativePaths) {
      const path = `${root}/${relativePath}`
      const key = normalizeWorkspaceRoot(path)
      if (!known.has(key)) this.found.set(key, {path, name: baseName(path)})
      ids.set(relativePath, this.idOf(key))
    }
    return ids
  }

  private idOf(key: string): string {
    let id = this.idByKey.get(key)
    if (!id) this.idByKey.set(key, (id = crypto.randomUUID()))
    return id
  }
}
