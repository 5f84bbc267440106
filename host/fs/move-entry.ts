import {cp, lstat, open, readdir, readlink, rename as renameNow, rm} from "node:fs/promises"
import {join} from "node:path"
import {codedError, hasCode, whenReleased} from "../../packages/core"
import {temporaryPathFor} from "../temporary-file"

const pieceLength = 1 << 20

const rename = (from: string, to: string) => whenReleased(() => renameNow(from, to))

/** Whether both files hold the same bytes. Those of the copy are on its drive by then, whatever becomes of the power. */
async function isSameFile(source: string, copy: string): Promise<boolean> {
  const files = [await open(source), await open(copy)] as const
  try {
    // Windows flushes only files that are open for writing.
    if (process.platform !== "win32") await files[1].sync()
    for (;;) {
      const [one, other] = await Promise.all(
        files.map(async file => {
          const {buffer, bytesRead} = await file.read(Buffer.allocUnsafe(pieceLength), 0, pieceLength)
          return buffer.subarray(0, bytesRead)
        }),
      )
      if (!one!.equals(other!)) return false
      if (!one!.length) return true
    }
  } finally {
    for (const file of files) await file.close()
  }
}

/** Throws when a copy is not the same as its source, with all that is in it. */
async function checkCopy(source: string, copy: string) {
  const status = await lstat(source)
  if (status.isDirectory()) {
    const [names, copied] = await Promise.all([readdir(source), readdir(copy)])
    if (names.length === copied.length) {
      for (const name of names) await checkCopy(join(source, name), join(copy, name))
      return
    }
  } else if (status.isSymbolicLink()) {
    if ((await readlink(source)) === (await readlink(copy))) return
  } else if (await isSameFile(source, copy)) return
  throw codedError("EIO", `EIO: the copy differs from its source, copy '${source}'`)
}

/**
 * Moves a file or folder, to another drive by way of a checked copy: broken off at any moment, one of the two places
 * has all of it, and the source until then.
 */
export async function moveEntry(source: string, destination: string) {
  try {
    return await rename(source, destination)
  } catch (error) {
    if (!hasCode(error, "EXDEV")) throw error
  }
  const copy = temporaryPathFor(destination)
  try {
    await cp(source, copy, {recursive: true, verbatimSymlinks: true, preserveTimestamps: true})
    await checkCopy(source, copy)
    await rename(copy, destination)
  } catch (error) {
    await rm(copy, {recursive: true, force: true})
    throw error
  }
  // At once, so that nobody sees a half of it.
  const leftover = temporaryPathFor(source)
  try {
    await rename(source, leftover)
  } catch (error) {
    await rm(destination, {recursive: true, force: true})
    throw error
  }
  await whenReleased(() => rm(leftover, {recursive: true, force: true}))
}
