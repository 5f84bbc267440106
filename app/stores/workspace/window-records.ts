import {childPath, errorFrom, hasCode, toForwardSlashes, unlessMissing} from "../../../packages/core"
import {fsApi} from "../../services"

/**
 * What a window showed of a workspace stands in the workspace's own folder for the application: a file a
 * window, named by its identity. Closing the window archives it; quitting leaves it, so that the window
 * comes back.
 */
const OPEN = ".open.windows.json"
const CLOSED = ".closed.windows.json"

const stateFolderOf = (workspace: string) => childPath(toForwardSlashes(workspace), ".folivant")

/**
 * Files of this computer alone. They change all the time: version control couldn't go to another branch. The list is one
 * of them: put aside with other new files, it would be written anew, and the way back be barred.
 */
const UNSHARED = ".gitignore\n*.windows.json\nfile-registry.json\nblock-folds.json\n"

/**
 * Makes the application's own folder in a workspace, if need be, and answers its path. Rejects where nothing can be kept
 * there: the user may only read the notes, or something else has the folder's name.
 */
export async function openStateFolder(workspace: string): Promise<string> {
  const folder = stateFolderOf(workspace)
  const made = await fsApi.mkdir(folder, {recursive: true})
  if (!made.success) throw errorFrom(made)
  if (!(await fsApi.isWritable(folder))) throw new Error(`No permission to write: ${folder}`)
  const ignored = childPath(folder, ".gitignore")
  const [hasVersions, isTold] = await Promise.all(
    [childPath(workspace, ".git"), ignored].map(path => fsApi.exists(path)),
  )
  if (hasVersions && !isTold) await fsApi.create(ignored, UNSHARED)
  return folder
}

export const openRecordPath = (stateFolder: string, identity: string) =>
  childPath(stateFolder, identity + OPEN)

interface WindowRecord {
  /** Of the window that wrote it. */
  identity: string
  path: string
  isOpen: boolean
  modifiedAt: number
}

/** The records in a state folder, newest first. */
export async function listWindowRecords(stateFolder: string): Promise<WindowRecord[]> {
  const entries = await fsApi.readDir(stateFolder)
  const records = entries.flatMap(async ({name, isFile}) => {
    const match = /^(\d+)\.(open|closed)\.windows\.json$/.exec(name)
    if (!match || !isFile) return []
    const path = childPath(stateFolder, name)
    const status = await fsApi.stat(path).catch(unlessMissing)
    if (!status) return [] // another window has just taken it
    return [{identity: match[1]!, path, isOpen: match[2] === "open", modifiedAt: status.mtime.getTime()}]
  })
  const {compare} = new Intl.Collator("en", {numeric: true})
  return (await Promise.all(records))
    .flat()
    .sort((a, b) => b.modifiedAt - a.modifiedAt || compare(b.identity, a.identity))
}

const isFailure = (result: {success: boolean; code?: string}) => !result.success && !hasCode(result, "ENOENT")

/** Keeps a record for the next window that opens its workspace. */
export async function archiveWindowRecord(path: string) {
  if (!path.endsWith(OPEN)) return
  const closedPath = path.slice(0, -OPEN.length) + CLOSED
  const removed = await fsApi.remove(closedPath)
  if (isFailure(removed)) {
    console.error("Could not replace closed workspace snapshot", removed)
    return
  }
  const moved = await fsApi.move(path, closedPath)
  if (isFailure(moved)) console.error("Could not archive workspace", moved)
}
