import {readdir, realpath} from "node:fs/promises"
import {basename, dirname, join} from "node:path"
import {type FilePath, thisSystem, toFilePath} from "../packages/core"

const isSameName = (a: string, b: string) => a.normalize().toLowerCase() === b.normalize().toLowerCase()

/** A full path in the letters of the disk, as far as it leads to something. Links in it stay. */
export async function inDiskLetters(path: string): Promise<string> {
  const folder = dirname(path)
  if (folder === path) return path
  const real = await realpath(path).catch(() => "")
  if (isSameName(real, path)) return real
  const place = await inDiskLetters(folder)
  const names = await readdir(place).catch((): string[] => [])
  const name = basename(path)
  return join(place, names.includes(name) ? name : (names.find(other => isSameName(other, name)) ?? name))
}

/**
 * The door for full paths that users type or other programs hand over: it gives them their one form. Windows and macOS
 * take any letters for a file's name; two paths of it would be two tabs, of which one has no links.
 */
export const filePathOf = async (path: string): Promise<FilePath> =>
  toFilePath(thisSystem === "linux" ? path : await inDiskLetters(path))
