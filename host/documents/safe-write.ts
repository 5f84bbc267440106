import {isUtf8} from "node:buffer"
import {type FileHandle, link, lstat, open, readFile, realpath, rename, rm, stat} from "node:fs/promises"
import {basename, dirname, join} from "node:path"
import {codedError, errorCode, errorMessage} from "./errors"
import type {TransactionJournal} from "./journal"
import {temporaryPathFor} from "./temporary-file"

let journal: TransactionJournal | undefined

/** From now on temporary files are listed in the journal while they exist. */
export function setTransactionJournal(installed: TransactionJournal | undefined) {
  journal = installed
}

/** With whole numbers: inodes and times don't fit into a double. */
const examine = (path: string) => stat(path, {bigint: true})
type FileStatus = Awaited<ReturnType<typeof examine>>

const isSameVersion = (one: FileStatus, other: FileStatus) =>
  one.ino === other.ino && one.dev === other.dev && one.size === other.size && one.mtimeNs === other.mtimeNs

/** Makes a finished rename or link survive a power cut. Windows has no such call. */
async function syncFolder(path: string) {
  if (process.platform === "win32") return
  const folder = await open(path, "r")
  try {
    await folder.sync()
  } finally {
    await folder.close()
  }
}

/** Owner and permissions as the document has them, whatever the process's mask says. */
async function copyAccess(file: FileHandle, {uid, gid, mode}: FileStatus) {
  if (process.platform === "win32") return
  const own = await file.stat()
  if (own.uid !== Number(uid) || own.gid !== Number(gid))
    await file.chown(Number(uid), Number(gid)).catch(() => {}) // only the superuser may give files away
  await file.chmod(Number(mode & 0o7777n))
}

/**
 * Writes a temporary file beside the document, lets `place` put it into the document's place, and removes
 * what is left of it on every path.
 */
async function writeBeside(
  document: string,
  bytes: Buffer,
  place: (temporary: string) => Promise<void>,
  like?: FileStatus,
) {
  const temporary = temporaryPathFor(document)
  await journal?.register(document, temporary)
  let isPlaced = false
  try {
    const file = await open(temporary, "wx", like ? Number(like.mode & 0o777n) : 0o666)
    try {
      if (like) await copyAccess(file, like)
      await file.writeFile(bytes)
      await file.sync()
    } finally {
      await file.close()
    }
    await place(temporary)
    isPlaced = true
    await syncFolder(dirname(document))
  } catch (error) {
    if (!isPlaced) throw error
    const message = `Replacement completed but durability confirmation failed: ${errorMessage(error)}`
    throw codedError("EUNCERTAIN", message)
  } finally {
    await cleanUp(temporary, isPlaced)
  }
}

async function cleanUp(temporary: string, isPlaced: boolean) {
  try {
    await rm(temporary, {force: true})
  } catch {
    return // stays in the journal for the next start
  }
  try {
    await journal?.complete(temporary)
  } catch (error) {
    if (!isPlaced) throw error
    const message = `Document replaced but transaction confirmation failed: ${errorMessage(error)}`
    throw codedError("EUNCERTAIN", message)
  }
}

/**
 * Replaces a file's text as a whole: after a crash it holds the old text or the new one. A symbolic link is
 * written through. Throws ECONFLICT, and writes nothing, when the file holds or gets another text.
 * @param expected the text that the file must hold
 */
export async function writeExistingDocument(path: string, text: string, expected?: string) {
  const document = await realpath(path)
  const before = await examine(document)
  if (!before.isFile()) throw new Error("Not a regular document")
  const bytes = await readFile(document)
  const current = bytes.toString()
  if (expected !== undefined && current !== expected)
    throw codedError("ECONFLICT", "Document was modified outside this session; unsaved edits retained")

  const newBytes = Buffer.from(text)
  if (current === text || bytes.equals(newBytes)) return
  // Decoding has replaced the bytes that are no text; writing the text back would lose them for good.
  if (!isUtf8(bytes))
    throw codedError(
      "EENCODING",
      "The file is not UTF-8 text and stays as it is; save your edits under another name",
    )

  await writeBeside(
    document,
    newBytes,
    async temporary => {
      const isUnchanged = isSameVersion(await examine(document), before)
      if (!isUnchanged || !(await readFile(document)).equals(bytes))
        throw codedError(
          "ECONFLICT",
          "Document changed on disk; unsaved edits retained instead of overwriting it",
        )
      await rename(temporary, document)
    },
    before,
  )
}

const alreadyExists = (path: string) => codedError("EEXIST", `EEXIST: file already exists, open '${path}'`)

/** Creates a file with this text, whole or not at all. Throws EEXIST when anything is at the path. */
export async function createDocumentExclusive(path: string, text: string) {
  const document = join(await realpath(dirname(path)), basename(path))
  const isTaken = await lstat(document).then(
    () => true,
    () => false,
  )
  if (isTaken) throw alreadyExists(path)
  await writeBeside(document, Buffer.from(text), async temporary => {
    try {
      await link(temporary, document)
    } catch (error) {
      if (errorCode(error) === "EEXIST") throw alreadyExists(path)
      await takeNameWithoutLink(temporary, document)
    }
  })
}

/** For file systems without hard links: an empty file reserves the name. */
async function takeNameWithoutLink(temporary: string, document: string) {
  await (await open(document, "wx")).close()
  try {
    await rename(temporary, document)
  } catch (error) {
    await rm(document, {force: true})
    throw error
  }
}
