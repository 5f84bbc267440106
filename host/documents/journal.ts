import {mkdir, rename, rm} from "node:fs/promises"
import {basename, dirname, isAbsolute} from "node:path"
import {unlessMissing} from "../../packages/core"
import {logErrorEvent} from "../logging"
import {readWhole} from "../read-file"
import {replaceFile} from "../replace-file"
import {isTemporaryNameOf, temporaryPathFor} from "../temporary-file"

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

/** How long a name stays listed for the next save of its document, which then needs no journal entry. */
const spareTime = 5000

/**
 * Lists the temporary files of writes in progress, so that the next start can remove what a crash left. It only
 * helps to tidy up: documents open and save also when the list cannot be read or written.
 */
export class TransactionJournal {
  private entries: Replacement[] = []
  /** Listed temporary files that don't exist now. */
  private readonly spare = new Set<string>()
  private timer: NodeJS.Timeout | undefined
  /** Changes of the journal's file, one after the other. */
  private queue: Promise<void> = Promise.resolve()

  constructor(private readonly file: string) {}

  /** Removes the temporary files that an earlier run left; none when the list names anything else. */
  async initialize() {
    await mkdir(dirname(this.file), {recursive: true}).catch(() => {}) // then writing fails too, and says so
    const entries = await this.read().catch(async error => {
      logErrorEvent("documents.journal.unreadable", error)
      await rename(this.file, `${this.file}.unreadable`).catch(() => {})
      return []
    })
    const outcomes = await Promise.allSettled(entries.map(({temporary}) => rm(temporary, {force: true})))
    this.entries = entries.filter((_, index) => outcomes[index]!.status === "rejected")
    await this.write()
  }

  /** Lists a temporary file for the document and answers its path. */
  async register(target: string): Promise<string> {
    const spare = this.entries.find(entry => entry.target === target && this.spare.has(entry.temporary))
    if (spare) {
      this.spare.delete(spare.temporary)
      return spare.temporary
    }
    const temporary = temporaryPathFor(target)
    this.entries.push({target, temporary})
    await this.write()
    return temporary
  }

  /** The temporary file is gone. */
  complete(temporary: string) {
    this.spare.add(temporary)
    this.timer ??= setTimeout(() => this.forgetSpare(), spareTime).unref()
  }

  private forgetSpare() {
    this.timer = undefined
    this.entries = this.entries.filter(({temporary}) => !this.spare.has(temporary))
    this.spare.clear()
    void this.write()
  }

  private async read(): Promise<Replacement[]> {
    const bytes = await readWhole(this.file).catch(unlessMissing)
    const entries: unknown = bytes ? JSON.parse(bytes.toString()) : []
    if (!Array.isArray(entries) || !entries.every(isReplacement))
      throw new Error("Invalid transaction metadata; automatic cleanup refused")
    return entries
  }

  /** Settles when the list is stored or cannot be, as on a full disk: a crash may then leave a file behind. */
  private write(): Promise<void> {
    this.queue = this.queue.then(async () => {
      const text = JSON.stringify(this.entries)
      try {
        // Every save waits for this, so it is not flushed.
        await replaceFile(this.file, `${this.file}.new`, file => file.writeFile(text), {isFlushed: false})
      } catch (error) {
        logErrorEvent("documents.journal.failed", error)
      }
    })
    return this.queue
  }
}
