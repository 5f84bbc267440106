import {lstat, mkdir, readdir, stat} from "node:fs/promises"
import {basename, dirname, join, resolve, sep} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import type {ApplicationFolders} from "../types"
import type {FolderEntry, FolderListing, Place} from "./messages"

/** Milliseconds that a drive may take to answer: one of another machine may do so much later, or never. */
const patience = 1000
const late = () => sleep(patience, undefined, {ref: false})

/** Nothing for a link that leads nowhere, a file that is gone by now, and a drive that doesn't answer. */
async function readEntry(folder: string, name: string): Promise<FolderEntry | undefined> {
  const facts = await Promise.race([stat(join(folder, name)).catch(() => undefined), late()])
  return facts && {name, isFolder: facts.isDirectory(), size: facts.size, modified: facts.mtimeMs}
}

function trailOf(path: string) {
  const trail = []
  for (let folder = path; ; folder = dirname(folder)) {
    trail.unshift({name: basename(folder) || folder, path: folder})
    if (dirname(folder) === folder) return trail
  }
}

/** Lists a folder; of a file its folder. "~" stands for the home folder, as users type it. */
export async function listFolder(wanted: string, home: string): Promise<FolderListing> {
  let path = resolve(
    home,
    wanted.replace(/^~(?=$|[\\/])/, () => home),
  )
  let fileName: string | undefined
  const isFolder = await stat(path).then(
    facts => facts.isDirectory(),
    () => false,
  )
  if (!isFolder) {
    fileName = basename(path)
    path = dirname(path)
  }
  const names = await readdir(path)
  const entries = await Promise.all(names.map(name => readEntry(path, name)))
  return {
    path,
    prefix: path.endsWith(sep) ? path : path + sep,
    trail: trailOf(path),
    entries: entries.filter(entry => entry !== undefined),
    fileName,
  }
}

/** Questions without an answer yet. Each keeps a thread of the process busy, so none is asked twice. */
const asked = new Map<string, Promise<boolean>>()

/** Whether something is at a path, as far as that can be told soon. */
function isThere(path: string): Promise<boolean> {
  const answer = asked.get(path) ?? isTaken(path).finally(() => asked.delete(path))
  asked.set(path, answer)
  return Promise.race([answer, sleep(patience, false, {ref: false})])
}

/**
 * The nearest folder that exists, so that a dialog always has something to show.
 * @param isSaving the wanted path ends with a name for what is saved, which it keeps in any folder
 */
export async function existingStart(
  wanted: string | undefined,
  {documents, home}: ApplicationFolders,
  isSaving = false,
): Promise<string> {
  if (!wanted) return (await isThere(documents)) ? documents : home
  const path = resolve(documents, wanted)
  if (await isThere(path)) return path
  const start = (folder: string) => (isSaving ? join(folder, basename(path)) : folder)
  for (let folder = dirname(path); ; folder = dirname(folder)) {
    if (await isThere(folder)) return folder === dirname(path) ? path : start(folder)
    if (folder === dirname(folder)) return start(home) // a drive that doesn't answer
  }
}

/** Whether something has the name, if only a link that leads nowhere. */
export const isTaken = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

export async function createFolder(parent: string, name: string): Promise<string> {
  if (!name.trim() || basename(name) !== name) throw new Error(`"${name}" is not a folder name`)
  const path = join(parent, name)
  await mkdir(path)
  return path
}

export async function listPlaces({home, documents}: ApplicationFolders): Promise<Place[]> {
  const drives: Place[] =
    process.platform === "win32"
      ? [..."CDEFGHIJKLMNOPQRSTUVWXYZ"].map(letter => ({name: "drive", path: `${letter}:\\`}))
      : [{name: "computer", path: "/"}]
  const places: Place[] = [
    {name: "home", path: home},
    {name: "documents", path: documents},
    {name: "desktop", path: join(home, "Desktop")},
    {name: "downloads", path: join(home, "Downloads")},
    {name: "pictures", path: join(home, "Pictures")},
    ...drives,
  ]
  const areThere = await Promise.all(places.map(({path}) => isThere(path)))
  return places.filter((_, index) => areThere[index])
}
