import {
  baseName,
  decodeAddress,
  folderOf,
  hasScheme,
  splitAddress,
  toForwardSlashes,
} from "../../../packages/core"
import {normalizeWikiPath, wikiTargetPath} from "./target"

/** A file of any kind in the workspace. */
export interface WorkspaceFile {
  /** Relative to the workspace, with "/" separators. */
  path: string
  name: string
}

export interface FileResolution {
  status: "resolved" | "ambiguous" | "unresolved"
  resolvedPath?: string
  /** All files that may be meant, sorted. */
  candidates: string[]
}

export interface ResolutionOptions {
  /** On unless false. */
  caseSensitive?: boolean
  /** Folders whose files go before others of the same name. */
  pathPriorities?: readonly string[]
  /** The target is the address of a Markdown link. */
  markdown?: boolean
}

/** The paths of a list of files, by their path and by their name, both in lower case. */
class FileTable {
  readonly byPath = new Map<string, string[]>()
  readonly byName = new Map<string, string[]>()

  constructor(files: readonly WorkspaceFile[]) {
    for (const {path, name} of files) {
      this.add(this.byPath, path, path)
      this.add(this.byName, name, path)
    }
  }

  private add(map: Map<string, string[]>, key: string, path: string) {
    const lower = key.toLowerCase()
    const paths = map.get(lower)
    if (paths) paths.push(path)
    else map.set(lower, [path])
  }
}

const tables = new WeakMap<readonly WorkspaceFile[], FileTable>()

function tableOf(files: readonly WorkspaceFile[]) {
  let table = tables.get(files)
  if (!table) tables.set(files, (table = new FileTable(files)))
  return table
}

const unresolved: FileResolution = {status: "unresolved", candidates: []}

function decide(paths: readonly string[]): FileResolution {
  const candidates = [...paths].sort()
  if (!candidates.length) return unresolved
  return candidates.length > 1
    ? {status: "ambiguous", candidates}
    : {status: "resolved", resolvedPath: candidates[0], candidates}
}

/** The path that a target names, without its fragment. */
export function targetFile(target: string, isMarkdown = false): string {
  const {path} = splitAddress(target)
  return toForwardSlashes(isMarkdown ? decodeAddress(path) : wikiTargetPath(path), "windows")
}

/**
 * Finds the file that a link means.
 * @param source path of the document that holds the link
 * @param files every change takes another array: what is prepared for one is kept with it
 */
export function resolveWikiFile(
  source: string,
  target: string,
  files: readonly WorkspaceFile[],
  options: ResolutionOptions = {},
): FileResolution {
  const {caseSensitive = true, pathPriorities = [], markdown: isMarkdown = false} = options
  const {byPath, byName} = tableOf(files)
  const file = targetFile(target, isMarkdown)
  if (!file) return decide((byPath.get(source.toLowerCase()) ?? []).filter(path => path === source))
  if (hasScheme(file) || file.startsWith("//")) return unresolved

  const at = (path: string | undefined) =>
    path === undefined
      ? []
      : (byPath.get(path.toLowerCase()) ?? []).filter(found => !caseSensitive || found === path)
  const path = normalizeWikiPath(file.startsWith("/") ? file : `${folderOf(source, "linux")}/${file}`)
  if (path === undefined) return unresolved
  const direct = at(path)
  if (direct.length || isMarkdown || /^\.{0,2}\//.test(file)) return decide(direct)
  if (file.includes("/")) return decide(at(normalizeWikiPath(file)))

  const named = (byName.get(file.toLowerCase()) ?? []).filter(
    found => !caseSensitive || baseName(found, "linux") === file,
  )
  for (const priority of pathPriorities) {
    const folder = normalizeWikiPath(priority)
    const preferred = folder === undefined ? [] : named.filter(found => found.startsWith(`${folder}/`))
    if (preferred.length) return decide(preferred)
  }
  return decide(named)
}
