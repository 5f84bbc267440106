/*
 * Keeps a bounded queue of finished JSON lines in memory and appends them to the log file in
 * batches. `record` only queues and starts a timer; `flush` runs `writeQueue`, at most one at a
 * time, which rotates the files when a batch would not fit. `fatal` goes round the queue and
 * writes synchronously.
 */
import {appendFileSync, mkdirSync} from "node:fs"
import {appendFile, mkdir, rename, rm, stat} from "node:fs/promises"
import {join} from "node:path"
import {unlessMissing, whenReleased} from "../../packages/core"
import type {LogDetails, LogLevel} from "../../packages/core/channels/logging"
import {describeError, sanitizeLogDetails} from "./redact"

const longestQueue = 1000
const batchLength = 32
const flushDelay = 200

export const isEventName = (name: unknown): name is string =>
  typeof name === "string" && /^[\w.-]{1,100}$/.test(name)

/**
 * Searches the finished line. Quotes inside a message are escaped by JSON, so a text that quotes
 * such a level does not match.
 */
const isSevere = (line: string) => line.includes('"level":"error"') || line.includes('"level":"fatal"')

/** A log of JSON lines in one folder. Recording never waits for the disk; a full file becomes a numbered backup. */
export class LogStore {
  readonly file: string
  private queue: string[] = []
  /**
   * Records lost since the last overflow line was added to a batch.
   */
  private dropped = 0
  private timer: NodeJS.Timeout | undefined
  /**
   * Set only while a write runs; later callers of `flush` wait for it.
   */
  private drain: Promise<void> | undefined

  /** @param metadata stands in every record */
  constructor(
    readonly directory: string,
    private readonly metadata: Record<string, unknown>,
    private readonly maximumSize = 5 * 1024 * 1024,
    private readonly backups = 5,
  ) {
    this.file = join(directory, "folivant.log")
  }

  /** All files that may exist, the oldest first. */
  get files() {
    // With five backups this counts 5, 4, 3, 2, 1, since the highest number is the oldest file.
    const numbers = Array.from({length: this.backups}, (_, index) => this.backups - index)
    return [...numbers.map(number => this.backup(number)), this.file]
  }

  /** Queues a record; one with an invalid event name is dropped. */
  record(
    level: LogLevel,
    event: string,
    details?: LogDetails,
    origin: "main" | "renderer" = "main",
    windowId?: number,
  ) {
    if (!isEventName(event)) return
    const line = this.lineOf(level, origin, event, {
      ...sanitizeLogDetails(details),
      ...(windowId !== undefined && {windowId}),
    })
    if (this.queue.length >= longestQueue) {
      this.dropped++
      // In a full queue an error pushes out the oldest line that is not severe. Any other line, or
      // an error among nothing but severe ones, is itself dropped. One record is lost either way,
      // hence the single count above.
      const least = isSevere(line) ? this.queue.findIndex(queued => !isSevere(queued)) : -1
      if (least < 0) return
      this.queue.splice(least, 1)
    }
    this.queue.push(line)
    // The first record after a flush starts the timer; those that follow within 200 ms share its
    // write.
    this.timer ??= setTimeout(() => void this.flush(), flushDelay).unref()
  }

  /** Settles when everything queued has been written, or writing failed. */
  async flush(): Promise<void> {
    clearTimeout(this.timer)
    this.timer = undefined
    if (this.drain) {
      await this.drain
      // Records may have arrived after the running write last looked at the queue.
      if (this.queue.length) await this.flush()
      return
    }
    // The catch keeps `drain` from rejecting, so it is always cleared below and waiting callers
    // never throw.
    this.drain = this.writeQueue().catch(() => console.error("[logging] Cannot write local diagnostic log"))
    await this.drain
    this.drain = undefined
  }

  /** Writes at once, for a process that may end now. */
  fatal(event: string, error: unknown) {
    // Synchronous calls finish before the process can end. Nothing may throw from here, as the
    // caller is already handling a failure.
    try {
      mkdirSync(this.directory, {recursive: true, mode: 0o700})
      const line = this.lineOf("fatal", "main", event, sanitizeLogDetails(describeError(error)))
      appendFileSync(this.file, line, {mode: 0o600})
    } catch {
      console.error("[logging] Cannot write fatal diagnostic")
    }
  }

  private lineOf(level: string, origin: string, event: string, details: LogDetails) {
    const time = new Date().toISOString()
    // Details come last but can't replace the time, level or event, as `sanitizeLogDetails` lets
    // none of these keys through.
    return `${JSON.stringify({time, ...this.metadata, level, origin, event, ...details})}\n`
  }

  private backup = (number: number) => `${this.file}.${number}`

  private async writeQueue() {
    await mkdir(this.directory, {recursive: true, mode: 0o700})
    while (this.queue.length) {
      const batch = this.queue.splice(0, batchLength)
      if (this.dropped) {
        const time = new Date().toISOString()
        batch.push(`${JSON.stringify({time, event: "logging.queue.overflow", dropped: this.dropped})}\n`)
        this.dropped = 0
      }
      const text = batch.join("")
      const size = (await stat(this.file).catch(unlessMissing))?.size ?? 0
      // A batch of 2,000 bytes on a file of 5,242,000 exceeds the default 5,242,880 and rotates
      // first. An empty file is never rotated, however large the batch.
      if (size > 0 && size + Buffer.byteLength(text) > this.maximumSize) await this.rotate()
      await appendFile(this.file, text, {mode: 0o600})
    }
  }

  private async rotate() {
    await rm(this.backup(this.backups), {force: true})
    // Runs downwards, 4 to 5 before 3 to 4, so that no backup overwrites one that has yet to move.
    for (let number = this.backups - 1; number > 0; number--)
      await rename(this.backup(number), this.backup(number + 1)).catch(unlessMissing)
    await whenReleased(() => rename(this.file, this.backup(1)))
  }
}
