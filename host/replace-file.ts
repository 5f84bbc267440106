import {constants} from "node:fs"
import {access, type FileHandle, lstat, open, rename, rm} from "node:fs/promises"
import {unlessMissing, whenReleased} from "../packages/core"
import {copyFileAttributes} from "./file-attributes"
import {notAFile} from "./read-file"
import {temporaryPathFor} from "./temporary-file"

type Write = (file: FileHandle) => Promise<unknown>

interface WriteOptions {
  /** Who may use the file, as far as the system's mask allows. Default: everybody may read and write. */
  mode?: number
  /** Fail when something is at the path already. */
  isNew?: boolean
  /** False for a file that a power cut may ruin. */
  isFlushed?: boolean
  /** Runs while the disk is busy. What it throws is passed on. */
  meanwhile?(): Promise<unknown>
}

/** Writes a file anew. It is on the disk when this settles. */
export async function writeWhole(path: string, write: Write, options: WriteOptions = {}) {
  const {mode = 0o666, isNew = false, isFlushed = true, meanwhile} = options
  const file = await open(path, isNew ? "wx" : "w", mode)
  try {
    await write(file)
    await Promise.all([isFlushed && file.sync(), meanwhile?.()])
  } finally {
    await file.close()
  }
}

interface ReplaceOptions extends WriteOptions {
  /** The last moment to object: what it throws leaves the old file in its place. */
  confirm?(): Promise<unknown>
}

/**
 * Puts a new file into the place of an old one. After a crash there is the old file or the new one, never a
 * part of either.
 * @param temporary the new file's path until it is whole, in the same folder; it stays there after a failure
 */
export async function replaceFile(
  path: string,
  temporary: string,
  write: Write,
  options: ReplaceOptions = {},
) {
  await writeWhole(temporary, write, options)
  await whenReleased(async () => {
    await options.confirm?.()
    await rename(temporary, path)
  })
}

/**
 * Writes a file under a name that the application didn't make itself: one that the user has chosen, or a note. The old
 * file stays whole until the new one takes its place. A link there is a name like others: it gives way to the file, and
 * what it leads to isn't touched.
 * @param mode who may use a new file, as for `replaceFile`
 */
export async function putFile(path: string, content: string | Uint8Array, mode?: number) {
  const there = await lstat(path, {bigint: true}).catch(unlessMissing)
  const old = there?.isFile() ? there : undefined
  if (there && !old && !there.isSymbolicLink()) throw notAFile(path)
  // The system would let everybody replace it who may write in its folder.
  if (old) await access(path, constants.W_OK)
  const temporary = temporaryPathFor(path)
  const write = async (file: FileHandle) => {
    await file.writeFile(content)
    if (old) await copyFileAttributes(path, old, temporary, file)
  }
  try {
    await replaceFile(path, temporary, write, {isNew: true, mode})
  } catch (error) {
    await rm(temporary, {force: true})
    throw error
  }
}
