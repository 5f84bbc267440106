import {copyFile, mkdir, readFile, rm} from "node:fs/promises"
import {basename, dirname, isAbsolute} from "node:path"
import {unlessMissing} from "../../packages/core"
import {logErrorEvent, logEvent} from "../logging"
import {replaceFile} from "../replace-file"
import {isTemporaryNameOf, temporaryPathFor} from "./temporary-file"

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

/** Lists the temporary files of writes in progress, so that the next start can remove what a crash left. */
export class TransactionJournal {
  private entries: Replacement[] = []
  /** Listed temporary files that don't exist now. */
  private readonly spare = new Set<string>()
  private timer: NodeJS.Timeout | undefined
  /** Changes of the journal's file, one after the other. */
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
    this.write().catch(error => logErrorEvent("documents.journal.failed", error))
  }

  private async read(): Promise<Replacement[]> {
    const text = await readFile(this.file, "utf8").catch(unlessMissing)
    if (text === undefined) return []
    let entries: unknown
    try {
      entries = JSON.parse(text)
    } catch {
      // A power cut can leave the file empty or cut off. What it listed is lost; documents must still open.
      await copyFile(this.file, `${this.file}.unreadable`)
      logEvent("error", "documents.journal.unreadable", {bytes: Buffer.byteLength(text)})
      return []
    }
    if (!Array.isArray(entries) || !entries.every(isReplacement))
      throw new Error("Invalid transaction metadata; automatic cleanup refused")
    return entries
  }

  private write(): Promise<void> {
    const done = this.queue.then(() => {
      const text = JSON.stringify(this.entries)
      // Every save waits for this; what a power cut takes of it only leaves a file behind.
      return replaceFile(this.file, `${this.file}.new`, file => file.writeFile(text), {isFlushed: false})
    })
    this.queue = done.catch(() => {})
    return done
  }
}
