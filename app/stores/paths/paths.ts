export const toForwardSlashes = (path: string) => path.replaceAll("\\", "/")

const isDrivePath = (path: string) => /^[a-z]:/i.test(path)
const isNetworkPath = (path: string) => path.startsWith("//")

/** The last segment. */
export const baseName = (path: string) => {
  const normalized = toForwardSlashes(path)
  return normalized.slice(normalized.lastIndexOf("/") + 1)
}

/** Everything before the last "/"; empty when there is none. */
export const folderOf = (path: string) => {
  const normalized = toForwardSlashes(path)
  return normalized.slice(0, Math.max(0, normalized.lastIndexOf("/")))
}

/** The folder that holds a path; a file at the top lies in "/" or in its drive. */
export const parentFolder = (path: string) => {
  const folder = folderOf(path) || "/"
  return /^[a-z]:$/i.test(folder) ? `${folder}/` : folder
}

/** The path of an entry of a folder. */
export const childPath = (folder: string, name: string) =>
  folder.endsWith("/") ? folder + name : `${folder}/${name}`

/** Whether this system's file names ignore case, as far as a page can tell. */
const isCaseBlindSystem = () => {
  const {platform = "", userAgent = ""} = globalThis.navigator ?? {}
  return /Win|Mac/.test(`${platform} ${userAgent}`)
}

/** The key under which documents and their view states are known: equal for two paths of one file. */
export function pathKey(path: string): string {
  const key = toForwardSlashes(path)
  return /^[a-z]:\//i.test(key) || isNetworkPath(key) || isCaseBlindSystem() ? key.toLowerCase() : key
}

export const samePath = (a: string, b: string) => Boolean(a && b) && pathKey(a) === pathKey(b)

/** The key under which tabs and workspace folders are compared. */
export function tabPathKey(path: string): string {
  const key = toForwardSlashes(path).replace(/\/$/, "")
  return isDrivePath(key) || isNetworkPath(key) ? key.toLowerCase() : key
}

/** Whether a path is the folder or lies anywhere below it. */
export function isPathWithin(path: string, folder: string): boolean {
  const [inner, outer] = [normalizeWorkspaceRoot(path), normalizeWorkspaceRoot(folder)]
  return inner === outer || inner.startsWith(`${outer}/`)
}

/** The first of the folders that contains the path. */
export const findContainingRoot = (path: string, folders: readonly string[]) =>
  folders.find(folder => isPathWithin(path, folder)) ?? null

/** Paths of the application's and the version control's own folders stay out of sight. */
export const isHiddenPath = (path: string) => /(?:^|[\\/])\.(?:folivant|git)(?:$|[\\/])/i.test(path)

/**
 * The folder that should be the workspace of a file: the current one, else the innermost recent folder
 * around the file, else the folder that holds it.
 */
export function workspaceRootFor(
  path: string,
  root: string | undefined,
  recentFolders: readonly string[],
): string {
  const key = tabPathKey(path)
  const contains = (folder: string) => key.startsWith(`${tabPathKey(folder)}/`)
  if (root && contains(root)) return root
  const around = recentFolders.filter(contains)
  if (around.length) return around.reduce((best, folder) => (folder.length > best.length ? folder : best))
  return parentFolder(path)
}

/** The key under which requests from outside name a workspace. */
export function normalizeWorkspaceRoot(path: string): string {
  const key = toForwardSlashes(path).replace(/\/+$/, "")
  return isDrivePath(key) ? key.toLowerCase() : key
}
