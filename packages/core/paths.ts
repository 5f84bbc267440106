import type {FilePath} from "./file-path"
import {type System, thisSystem} from "./system"

// Paths as texts. The system decides how they are read; left out, it is the one that this code runs on.

/** What is made from a path in its one form has that form too. */
type SameForm<Path extends string> = Path extends FilePath ? FilePath : string

const isDrivePath = (path: string) => /^[a-z]:/i.test(path)
const isNetworkPath = (path: string) => path.startsWith("//")

/** No full path of another system begins like this. */
const isWrittenForWindows = (path: string) => /^(?:[a-z]:[\\/]|\\\\)/i.test(path)

/** A Windows path with "/" between its names. Elsewhere "\" is an ordinary character of a name. */
export const toForwardSlashes = (path: string, system = thisSystem) =>
  system === "windows" || isWrittenForWindows(path) ? path.replaceAll("\\", "/") : path

export const withoutTrailingSeparators = (path: string, system = thisSystem) =>
  toForwardSlashes(path, system).replace(/\/+$/, "")

/** The last segment; empty when the path ends in a separator. */
export const baseName = (path: string, system = thisSystem) => {
  const normalized = toForwardSlashes(path, system)
  return normalized.slice(normalized.lastIndexOf("/") + 1)
}

/** The last segment of a folder's path, however it ends. */
export const folderName = (path: string, system = thisSystem) =>
  baseName(withoutTrailingSeparators(path, system), system)

/** Everything before the last "/"; empty when there is none. */
export const folderOf = (path: string, system = thisSystem) => {
  const normalized = toForwardSlashes(path, system)
  return normalized.slice(0, Math.max(0, normalized.lastIndexOf("/")))
}

/** The folder that holds a path; a file at the top lies in "/" or in its drive. */
export const parentFolder = <Path extends string>(path: Path, system = thisSystem) => {
  const folder = folderOf(path, system) || "/"
  return (/^[a-z]:$/i.test(folder) ? `${folder}/` : folder) as SameForm<Path>
}

/** The path of an entry of a folder. */
export const childPath = <Path extends string>(folder: Path, name: string) =>
  (folder.endsWith("/") ? folder + name : `${folder}/${name}`) as SameForm<Path>

/** Paths of the application's and the version control's own folders stay out of sight. */
export const isHiddenPath = (path: string, system = thisSystem) =>
  /(?:^|\/)\.(?:folivant|git)(?:$|\/)/i.test(toForwardSlashes(path, system))

/** Whether a key or "/"-separated path is the folder's or one below it. */
export const isAtOrBelow = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`)

// ---------------------------------------------------------------------------------------------- keys

/** Two paths of one file or folder have the same key. */
export function pathKey(path: string, system: System = thisSystem): string {
  const key = withoutTrailingSeparators(path, system)
  return system === "windows" || isDrivePath(key) || isNetworkPath(key) ? key.toLowerCase() : key
}

export const samePath = (a: string, b: string, system = thisSystem) =>
  Boolean(a && b) && pathKey(a, system) === pathKey(b, system)

/** Plugins publish outlines under this key, and files keep it. */
export const outlineKey = (path: string, system = thisSystem) => toForwardSlashes(path, system).toLowerCase()

// ------------------------------------------------------------------------------------------- folders

/** Whether a path is the folder or lies anywhere below it. */
export const isPathWithin = (path: string, folder: string, system = thisSystem) =>
  isAtOrBelow(pathKey(path, system), pathKey(folder, system))

/** The first of the folders that contains the path. */
export const findContainingRoot = (path: string, folders: readonly string[], system = thisSystem) =>
  folders.find(folder => isPathWithin(path, folder, system)) ?? null

/**
 * The folder that should be the workspace of a file: the current one, else the innermost recent folder
 * around the file, else the folder that holds it.
 */
export function workspaceRootFor(
  path: string,
  root: string | undefined,
  recentFolders: readonly string[],
  system = thisSystem,
): string {
  const key = pathKey(path, system)
  const contains = (folder: string) => key.startsWith(`${pathKey(folder, system)}/`)
  if (root && contains(root)) return root
  const around = recentFolders.filter(contains)
  if (around.length) return around.reduce((best, folder) => (folder.length > best.length ? folder : best))
  return parentFolder(path, system)
}
