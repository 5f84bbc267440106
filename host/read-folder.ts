import type {Dirent} from "node:fs"
import {lstat, readdir} from "node:fs/promises"
import {join} from "node:path"

/** What is at a path. A link is neither file nor folder. */
export type Entry = Pick<Dirent, "isFile" | "isDirectory" | "isSymbolicLink">

/**
 * What is in a folder, by name. On Windows a list calls everything a link that a cloud drive looks after, such as the
 * notes of most people there; the entry itself knows better.
 */
export async function readFolder(folder: string): Promise<Map<string, Entry>> {
  const listed = await readdir(folder, {withFileTypes: true})
  const entries = new Map<string, Entry>(listed.map(entry => [entry.name, entry]))
  const lookAgain = async ({name}: Dirent) => entries.set(name, await lstat(join(folder, name)))
  await Promise.allSettled(listed.filter(entry => entry.isSymbolicLink()).map(lookAgain))
  return entries
}
