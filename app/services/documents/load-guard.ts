import {pathKey} from "../../../packages/core"

export const DEFAULT_LOAD_TIMEOUT_SECONDS = 3
/**
 * The first load of a page waits for the application's own start and the editor's. On a busy machine, as at log-in,
 * these take longer than any note.
 */
const STARTUP_SECONDS = 10
let isStarting = true
/** Milliseconds in which a change of the storage surely reaches the other windows. */
const NEWS_TIME = 200

/** Whole seconds from 1 to 120; the default for anything that is no number. */
export function clampLoadTimeout(value: unknown): number {
  if (typeof value !== "number" || !Number.isFinite(value)) return DEFAULT_LOAD_TIMEOUT_SECONDS
  return Math.min(120, Math.max(1, Math.round(value)))
}

/** The page's storage, or undefined where touching it fails. */
function safeLocalStorage(): Storage | undefined {
  try {
    return globalThis.localStorage ?? undefined
  } catch {
    return undefined
  }
}

/** "blocked": an earlier load of the same document never ended. */
export class DocumentLoadError extends Error {
  override readonly name = "DocumentLoadError"

  constructor(
    readonly kind: "timeout" | "blocked",
    readonly seconds: number,
  ) {
    super(
      kind === "timeout"
        ? `Document loading exceeded ${seconds} seconds`
        : "Previous document loading did not complete",
    )
  }
}

/** Undefined outside a browser: each load then looks as if it were the only one. */
const windowLocks = () => globalThis.navigator?.locks as LockManager | undefined

/**
 * Shows the other windows that something is under way here, until the function is called that this answers. After a
 * crash the browser ends it.
 */
function hold(name: string): Promise<() => void> {
  return new Promise(resolve => {
    const request = windowLocks()?.request(name, {mode: "shared"}, () => new Promise<void>(resolve))
    if (request) request.catch(() => resolve(() => {}))
    else resolve(() => {})
  })
}

const storageKey = (path: string) => `folivant.document-load:${encodeURIComponent(pathKey(path))}`

/**
 * Guards one load of a text document. It ends a load that takes too long, and leaves a mark that keeps the
 * same document from being loaded again automatically: opening it might hang the window each time.
 */
export class DocumentLoadGuard {
  readonly key: string
  seconds: number
  readonly controller = new AbortController()
  private readonly token = `${Date.now()}-${Math.random()}`
  private startedAt = Number.POSITIVE_INFINITY
  private timer?: ReturnType<typeof setTimeout>
  private finished = false

  constructor(
    path: string,
    seconds: number,
    private readonly storage:
      | Pick<Storage, "getItem" | "setItem" | "removeItem">
      | undefined = safeLocalStorage(),
  ) {
    this.key = storageKey(path)
    this.seconds = clampLoadTimeout(seconds)
  }

  /** Aborted when the load times out or is cancelled. */
  get signal() {
    return this.controller.signal
  }

  /** Fails when the time is up or the load was cancelled; long loads call it between their steps. */
  check() {
    if (!this.signal.aborted && performance.now() > this.startedAt + this.seconds * 1000) this.expire()
    this.signal.throwIfAborted()
  }

  /** @param force loads although an earlier load never ended */
  async run<Result>(load: () => Result | Promise<Result>, force = false): Promise<Result> {
    this.signal.throwIfAborted()
    if (!force && (await this.hasHung())) throw new DocumentLoadError("blocked", this.seconds)
    // Asked for before the mark can be seen; the load needn't wait for the answer.
    const holding = hold(this.key)
    this.mark()
    if (isStarting) this.seconds += STARTUP_SECONDS
    this.startedAt = performance.now()
    this.setTimer()
    const onHide = (event: Event) => {
      if (!(event as PageTransitionEvent).persisted) this.cancel()
    }
    globalThis.addEventListener?.("pagehide", onHide)
    let stopWaiting = () => {}
    try {
      const aborted = new Promise<never>((_, reject) => {
        const onAbort = () => reject(this.signal.reason)
        this.signal.addEventListener("abort", onAbort)
        stopWaiting = () => this.signal.removeEventListener("abort", onAbort)
      })
      this.check()
      const result = await Promise.race([load(), aborted])
      this.check()
      this.unmark()
      return result
    } catch (error) {
      if (!(error instanceof DocumentLoadError)) this.unmark()
      throw error
    } finally {
      this.finished = true
      isStarting = false
      clearTimeout(this.timer)
      this.timer = undefined
      holding.then(release => release())
      stopWaiting()
      globalThis.removeEventListener?.("pagehide", onHide)
    }
  }

  /** Whether a load has left its mark. That of another window that is loading now means nothing yet. */
  private async hasHung() {
    const mark = this.read()
    if (mark === null) return false
    const isOver = Date.now() - Number.parseInt(mark, 10) > this.seconds * 1000
    const {held = []} = (await windowLocks()?.query()) ?? {}
    if (!isOver && held.some(({name}) => name === this.key)) return false
    // It may just have ended: windows hear of each other's marks a moment late.
    await new Promise(resolve => setTimeout(resolve, NEWS_TIME))
    return this.read() === mark
  }

  /** For a document that is known to be a long one. */
  allowMore(seconds: number) {
    this.seconds += seconds
    if (this.timer !== undefined) this.setTimer()
  }

  private setTimer() {
    clearTimeout(this.timer)
    const end = this.startedAt + this.seconds * 1000
    this.timer = setTimeout(() => this.expire(), end - performance.now())
  }

  private expire() {
    if (!this.finished && !this.signal.aborted)
      this.controller.abort(new DocumentLoadError("timeout", this.seconds))
  }

  /** Gives the load up without blocking the next one. */
  cancel() {
    if (this.finished || this.signal.aborted) return
    this.unmark()
    this.controller.abort(new DOMException("Document loading cancelled", "AbortError"))
  }

  // A storage that fails counts as empty.
  private read() {
    try {
      return this.storage?.getItem(this.key) ?? null
    } catch {
      return null
    }
  }

  private mark() {
    try {
      this.storage?.setItem(this.key, this.token)
    } catch {}
  }

  private unmark() {
    try {
      if (this.read() === this.token) this.storage?.removeItem(this.key)
    } catch {}
  }
}
