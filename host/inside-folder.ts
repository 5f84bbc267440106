import {realpath} from "node:fs/promises"
import {isAbsolute, relative, sep} from "node:path"

/** Whether a path lies in a folder or is the folder, whatever links lead there. */
export async function isInsideFolder(folder: string, path: string): Promise<boolean> {
  const way = relative(await realpath(folder), await realpath(path).catch(() => path))
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
