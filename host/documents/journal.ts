import {copyFile, mkdir, readFile, rename, rm, writeFile} from "node:fs/promises"
import {basename, dirname, isAbsolute} from "node:path"
import {logEvent} from "../logging"
import {errorCode} from "./errors"
import {isTemporaryNameOf} from "./temporary-file"

interface Replacement {
  /** The document that is being written. */
  target: string
  /** The file beside it that holds the new text until it takes the document's place. */
  temporary: string
}

function isReplacement(value: unknown): value is Replacement {
  const {target, temporary} = (value ?? {}) as Partial<Record<string, unknown>>
  if (typeof target !== "string" || typeof temporary !== "string") return false
  return (
    isAbsolute(target) &&
    dirname(temporary) === dirname(target) &&
    isTemporaryNameOf(basename(temporary), basename(target))
  )
}

/** Lists the temporary files of writes in progress, so that the next start can remove what a crash left. */
export class TransactionJournal {
  private entries: Replacement[] = []
  private queue: Promise<unknown> = Promise.resolve()

  constructor(private readonly file: string) {}

  /**
   * Removes the temporary files that an earlier run left. Throws, and touches nothing, when the journal names
   * anything but temporary files.
   */
  async initialize() {
    await mkdir(dirname(this.file), {recursive: true})
    const entries = await this.read()
    const outcomes = await Promise.allSettled(entries.map(({temporary}) => rm(temporary, {force: true})))
    this.entries = entries.filter((_, index) => outcomes[index]!.status === "rejected")
    await this.change(entries => entries)
  }

  /** Must have settled before the temporary file is made. */
  register(target: string, temporary: string) {
    const entry = {target, temporary}
    if (!isReplacement(entry)) return Promise.reject(new Error("Invalid transaction path"))
    return this.change(entries => [...entries, entry])
  }

  complete(temporary: string) {
    return this.change(entries => entries.filter(entry => entry.temporary !== temporary))
  }

  private async read(): Promise<Replacement[]> {
    let entries: unknown
    try {
      const text = await readFile(this.file, "utf8")
      try {
        entries = JSON.parse(text)
      } catch {
        // A power cut can leave the file empty or cut off. What it listed is lost; documents must still open.
        await copyFile(this.file, `${this.file}.unreadable`)
        logEvent("error", "documents.journal.unreadable", {bytes: Buffer.byteLength(text)})
        return []
      }
    } catch (error) {
      if (errorCode(error) === "ENOENT") return []
      throw error
    }
    if (!Array.isArray(entries) || !entries.every(isReplacement))
      throw new Error("Invalid transaction metadata; automatic cleanup refused")
    return entries
  }

  private change(update: (entries: Replacement[]) => Replacement[]): Promise<void> {
    const done = this.queue.then(async () => {
      const entries = update(this.entries)
      await writeFile(`${this.file}.new`, JSON.stringify(entries))
      await rename(`${this.file}.new`, this.file)
      this.entries = entries
    })
    this.queue = done.catch(() => {})
    return done
  }
}
