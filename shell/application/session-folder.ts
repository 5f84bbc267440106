import {createHash} from "node:crypto"
import {lstatSync, mkdirSync, mkdtempSync, rmdirSync} from "node:fs"
import {tmpdir} from "node:os"
import {basename, join} from "node:path"

function canWriteIn(folder: string) {
  try {
    mkdirSync(folder, {recursive: true})
    rmdirSync(mkdtempSync(join(folder, "try-")))
    return true
  } catch {
    return false
  }
}

/**
 * The folder for what a run needs to write: its lock and the browser's profile. It is the one of the user's data, or
 * where that can't be made or only be read, one of the user's own that lasts until the computer is switched off.
 */
export function openSessionFolder(userData: string): string {
  if (canWriteIn(userData)) return userData
  const id = createHash("sha256").update(userData).digest("hex").slice(0, 12)
  const folder = join(process.env.XDG_RUNTIME_DIR || tmpdir(), `${basename(userData)}-${id}`)
  mkdirSync(folder, {recursive: true, mode: 0o700})
  // Others may write beside it, and could have made it for us.
  const {uid} = lstatSync(folder)
  if ((process.getuid && uid !== process.getuid()) || !canWriteIn(folder))
    throw Object.assign(new Error(`No permission to write: ${folder}`), {code: "EACCES"})
  return folder
}
