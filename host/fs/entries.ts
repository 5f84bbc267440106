import {lstat} from "node:fs/promises"
import {join} from "node:path"
import {type Entry, readFolder} from "../read-folder"

/** With more names than this it is quicker to list their folder. */
const FEW_NAMES = 20

/** Looks for names in a folder; those that are not there are left out. */
export async function entriesOf(folder: string, names: string[]): Promise<Map<string, Entry>> {
  if (names.length > FEW_NAMES) {
    const wanted = new Set(names)
    const listed = await readFolder(folder).catch(() => [])
    return new Map([...listed].filter(([name]) => wanted.has(name)))
  }
  const found = new Map<string, Entry>()
  const look = async (name: string) => found.set(name, await lstat(join(folder, name)))
  await Promise.allSettled(names.map(look))
  return found
}
