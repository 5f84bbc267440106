import {resolveCodeFileLanguage} from "../../../editor/code"
import {baseName, isMarkdownFile, pathKey, toForwardSlashes} from "../../../packages/core"

interface ListedFile {
  path: string
  name: string
}

/** A file of the workspace as sessions know it. Most are only counted: what else is known of them is worked out when asked. */
export class KnownFile implements ListedFile {
  constructor(
    readonly path: string,
    readonly name: string,
    private readonly rootLength: number,
    private readonly idOf: () => string,
  ) {}

  get id() {
    return this.idOf()
  }

  /** After the root, with "/" separators. */
  get relativePath() {
    return toForwardSlashes(this.path).slice(this.rootLength)
  }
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

  /** Every known file by its key, in the order of the tree. */
  private read(): Map<string, KnownFile> {
    const root = this.sources.root()
    if (root !== this.lastRoot) {
      this.lastRoot = root
      this.idByKey.clear()
      this.found.clear()
    }
    const files = new Map<string, KnownFile>()
    if (!root) return files
    const start = `${pathKey(root)}/`
    const add = ({path, name}: ListedFile) => {
      const key = pathKey(path)
      const isInside = key.startsWith(start) && !key.includes("/../")
      if (isInside) files.set(key, new KnownFile(path, name, start.length, () => this.idOf(key)))
    }
    for (const file of this.sources.files()) add(file)
    for (const file of this.found.values()) add(file)
    return files
  }

  list(): KnownFile[] {
    return [...this.read().values()]
  }

  find(id: string): KnownFile | undefined {
    const files = this.read()
    for (const [key, known] of this.idByKey) if (known === id) return files.get(key)
  }

  /** The ids of files that a search has found, by their relative paths. */
  identify(relativePaths: string[]): Map<string, string> {
    const root = this.sources.root().replace(/\/$/, "")
    const known = this.read()
    const ids = new Map<string, string>()
    for (const relativePath of relativePaths) {
      const path = `${root}/${relativePath}`
      const key = pathKey(path)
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
