import {access, constants, link, open, realpath, rename, rm, stat} from "node:fs/promises"
import {basename, dirname, join} from "node:path"
import {
  ChunkedText,
  codedError,
  errorMessage,
  failure,
  hasCode,
  isMissing,
  whenReleased,
} from "../../packages/core"
import {copyFileAttributes} from "../file-attributes"
import {isTaken} from "../path-checks"
import {replaceFile, writeWhole} from "../replace-file"
import {temporaryPathFor} from "../temporary-file"
import type {TransactionJournal} from "./journal"
import {fileHolds, readText, writeText} from "./text-file"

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

/**
 * Makes a finished rename or link survive a power cut, as far as the system can: Windows has no such call, some drives of
 * other machines refuse it, and it takes the right to list the folder.
 */
async function syncFolder(path: string) {
  if (process.platform === "win32") return
  try {
    const folder = await open(path, "r")
    await folder.sync().finally(() => folder.close())
  } catch (error) {
    if (!hasCode(error, "EACCES", "EINVAL", "ENOTSUP", "EPERM")) throw error
  }
}

type Text = string | ChunkedText
const textOf = (text: Text) => (typeof text === "string" ? ChunkedText.of(text) : text)

/**
 * Lets `write` put a text into the document's place by way of a temporary file beside it, of which nothing
 * stays behind on any path. The file's path is there as soon as the journal lists it. `write` answers the file
 * that has taken the place; none when there was nothing to do.
 */
async function byTemporaryFile(
  document: string,
  text: ChunkedText,
  write: (temporary: Promise<string>) => Promise<FileStatus | undefined>,
) {
  const listing = journal?.register(document) ?? Promise.resolve(temporaryPathFor(document))
  let written: FileStatus | undefined
  try {
    written = await write(listing)
  } catch (error) {
    await listing.then(cleanUp, () => {})
    throw error
  }
  const temporary = await listing
  if (written) await confirm(document, temporary, text, written)
  else await cleanUp(temporary)
}

/** The text is in place. What fails or differs now leaves only doubts. */
async function confirm(document: string, temporary: string, text: ChunkedText, written: FileStatus) {
  const [sync, reading] = await Promise.allSettled([
    syncFolder(dirname(document)),
    fileHolds(document, text),
    cleanUp(temporary),
  ])
  // Somebody has moved it away, with the text in it, and may bring it back at any moment.
  if (reading.status === "rejected" && isMissing(reading.reason)) return
  const isThere = reading.status === "fulfilled" && reading.value
  const doubt =
    (sync.status === "rejected" &&
      `Replacement completed but durability confirmation failed: ${errorMessage(sync.reason)}`) ||
    (!isThere && (await isUntouched(document, written)) && "File changed after replacement; edits retained")
  if (doubt) throw codedError("EUNCERTAIN", doubt)
}

/** Whether no other program has written since: one that formats files does so at once, and changes a saved text. */
const isUntouched = (document: string, written: FileStatus) =>
  examine(document).then(
    now => isSameVersion(now, written),
    () => false,
  )

/** A temporary file that cannot be deleted stays in the journal for the next start. */
async function cleanUp(temporary: string) {
  await rm(temporary, {force: true}).then(
    () => journal?.complete(temporary),
    () => {},
  )
}

/**
 * Replaces a file's text as a whole: after a crash it holds the old text or the new one. A symbolic link is
 * written through. Throws ECONFLICT, and writes nothing, when the file holds or gets another text, and
 * EUNCERTAIN when the text is in place but may not last.
 * @param expected the text that the file must hold
 */
export async function writeExistingDocument(path: string, text: Text, expected?: Text) {
  const [document, before] = await Promise.all([realpath(path), examine(path)])
  if (!before.isFile()) throw codedError("ENOTFILE", "Not a regular document")
  const newText = textOf(text)
  const expectedText = expected === undefined ? undefined : textOf(expected)
  /** Answers whether there is anything to write. */
  const check = async () => {
    const oldText = await whenReleased(() => readText(document, expectedText))
    if (oldText.equals(newText)) return false
    if (expectedText && !oldText.equals(expectedText))
      throw codedError("ECONFLICT", failure("changedElsewhere"))
    if (oldText.isLossy)
      throw codedError(
        "EENCODING",
        "The file is not UTF-8 text and stays as it is; save your edits under another name",
      )
    return true
  }
  await byTemporaryFile(document, newText, async listing => {
    const mayBeDone = !expectedText || expectedText.equals(newText)
    if (mayBeDone && !(await check())) return undefined
    // The system would let everybody replace it who may write in its folder.
    const [temporary] = await Promise.all([listing, access(document, constants.W_OK)])
    let written: FileStatus | undefined
    await replaceFile(
      document,
      temporary,
      file => Promise.all([writeText(file, newText), copyFileAttributes(document, before, temporary, file)]),
      {
        isNew: true,
        mode: Number(before.mode & 0o777n),
        meanwhile: check,
        async confirm() {
          const [old, whole] = await Promise.all([examine(document), examine(temporary)])
          written = whole
          if (!isSameVersion(old, before)) throw codedError("ECONFLICT", failure("changedMeanwhile"))
        },
      },
    )
    return written
  })
}

const alreadyExists = (path: string) => codedError("EEXIST", `EEXIST: file already exists, open '${path}'`)

/** Creates a file with this text, whole or not at all. Throws EEXIST when anything is at the path. */
export async function createDocumentExclusive(path: string, text: Text) {
  const document = join(await realpath(dirname(path)), basename(path))
  if (await isTaken(document)) throw alreadyExists(path)
  const newText = textOf(text)
  await byTemporaryFile(document, newText, async listing => {
    const temporary = await listing
    await writeWhole(temporary, file => writeText(file, newText), {isNew: true})
    const written = await examine(temporary)
    try {
      await link(temporary, document)
    } catch (error) {
      if (hasCode(error, "EEXIST")) throw alreadyExists(path)
      await takeNameWithoutLink(temporary, document)
    }
    return written
  })
}

/** For file systems without hard links: an empty file reserves the name. */
async function takeNameWithoutLink(temporary: string, document: string) {
  await (await open(document, "wx")).close()
  try {
    await whenReleased(() => rename(temporary, document))
  } catch (error) {
    await rm(document, {force: true})
    throw error
  }
}
