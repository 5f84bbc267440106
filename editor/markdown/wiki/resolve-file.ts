import {decodeAddress, folderOf, hasScheme, splitAddress, toForwardSlashes} from "../../../packages/core"
import {normalizeWikiPath} from "./target"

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

/** The same for two names that read alike: some systems store an accent as a character of its own. */
export const nameKey = (name: string) => name.normalize().toLowerCase()

/** The paths of a list of files, by the keys of their path and of their name. */
class FileTable {
  readonly byPath = new Map<string, string[]>()
  readonly byName = new Map<string, string[]>()

  constructor(files: readonly WorkspaceFile[]) {
    for (const {path, name} of files) {
      this.add(this.byPath, path, path)
      this.add(this.byName, name, path)
    }
  }

  private add(map: Map<string, string[]>, name: string, path: string) {
    const key = nameKey(name)
    const paths = map.get(key)
    if (paths) paths.push(path)
    else map.set(key, [path])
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

/** The paths that a target may name, without its fragment: a note may have a dot in its name, as "Node.js" does. */
export function targetFiles(target: string, isMarkdown = false): string[] {
  const {path} = splitAddress(target)
  if (isMarkdown) return [toForwardSlashes(decodeAddress(path), "windows")]
  // A blank before the "#" is none of the file's.
  const file = toForwardSlashes(path.trimEnd(), "windows")
  const note = file && `${file}.md`
  return /\.[^./]+$/.test(file) ? [file, note] : [note]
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
  const resolutions = targetFiles(target, options.markdown).map(file =>
    resolvePath(source, file, files, options),
  )
  return resolutions.find(({status}) => status !== "unresolved") ?? unresolved
}

function resolvePath(
  source: string,
  file: string,
  files: readonly WorkspaceFile[],
  {caseSensitive = true, pathPriorities = [], markdown: isMarkdown = false}: ResolutionOptions,
): FileResolution {
  const {byPath, byName} = tableOf(files)
  if (!file) return decide((byPath.get(nameKey(source)) ?? []).filter(path => path === source))
  if (hasScheme(file) || file.startsWith("//")) return unresolved

  const find = (paths: Map<string, string[]>, written: string) => {
    const found = paths.get(nameKey(written)) ?? []
    if (!caseSensitive) return found
    const endsSo = (path: string, end: string) => `/${path}`.endsWith(`/${end}`)
    const exact = found.filter(path => endsSo(path, written))
    return exact.length ? exact : found.filter(path => endsSo(path.normalize(), written.normalize()))
  }
  const at = (path: string | undefined) => (path === undefined ? [] : find(byPath, path))
  const path = normalizeWikiPath(file.startsWith("/") ? file : `${folderOf(source, "linux")}/${file}`)
  if (path === undefined) return unresolved
  const direct = at(path)
  if (direct.length || isMarkdown || /^\.{0,2}\//.test(file)) return decide(direct)
  if (file.includes("/")) return decide(at(normalizeWikiPath(file)))

  const named = find(byName, file)
  for (const priority of pathPriorities) {
    const folder = normalizeWikiPath(priority)
    const preferred = folder === undefined ? [] : named.filter(found => found.startsWith(`${folder}/`))
    if (preferred.length) return decide(preferred)
  }
  return decide(named)
}
