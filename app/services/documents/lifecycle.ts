import {codedError, toError} from "../../../packages/core"
import type {PreparationReason} from "../../../packages/core/channels/documents"
import {within} from "../timeout"
import type {DocumentsApi} from "./documents-api"

export type {PreparationReason}

/** Time that each view gets to hand over its edits, in milliseconds. */
const PREPARE_TIMEOUT = 30_000

const operationCancelled = () => codedError("CANCELLED", "Document operation cancelled")

/** What a view with a document registers, so that its input is complete before documents change hands. */
interface DocumentAdapter {
  /** Finishes the view's input and hands all pending edits to the host. */
  prepare(reason: PreparationReason): unknown
  /** Lifts what `prepare` froze. May be called more than once in a row. */
  resume(): void
}

/** What to do about a failure: try again, go on without the unsaved edits, or leave everything as it is. */
export type FailureDecision = "retry" | "discard" | "cancel"

export interface FailureContext {
  reason: PreparationReason
  /** The paths that the operation concerns. */
  paths?: string[]
  /** False once the operation itself had started. */
  retryable: boolean
}

interface RunOptions {
  /** False: a failure is not shown to the user, it only reaches the caller. */
  reportErrors?: boolean
}

type ResolveUnsaved = (reason: PreparationReason, paths?: string[]) => boolean | Promise<boolean>

/**
 * The documents that a window shows, prepared together before an operation changes which documents exist
 * or where they live. Such operations run one at a time; one that calls `run` inside itself waits for ever.
 */
export class DocumentLifecycle {
  readonly adapters = new Set<DocumentAdapter>()
  /** Whether unsaved documents may be saved without asking. */
  autoSave: () => boolean = () => true
  /** Seconds between the last change and its save. */
  autoSaveInterval: () => number = () => 1
  /** Shows a failure to the user. */
  onError?: (
    error: Error,
    context: FailureContext,
  ) => FailureDecision | undefined | Promise<FailureDecision | undefined>
  /** The window's own way to ask about unsaved documents before they are closed. */
  resolveUnsaved?: ResolveUnsaved

  private pending: Promise<unknown> = Promise.resolve()
  private operations = 0
  private preparing?: Promise<void>
  /** Moves on with every preparation and resumption: a view that finishes late knows it by that. */
  private generation = 0
  /** Moves on with every failure, which cancels the operations that wait behind it. */
  private operationGeneration = 0

  constructor(
    readonly api: DocumentsApi,
    readonly prepareTimeout = PREPARE_TIMEOUT,
  ) {}

  get active() {
    return this.adapters.size > 0
  }
  /** Whether an operation runs or waits. */
  get busy() {
    return this.operations > 0
  }

  register(adapter: DocumentAdapter): () => void {
    this.adapters.add(adapter)
    return () => {
      this.adapters.delete(adapter)
    }
  }

  /** Prepares every view. Callers that come while a preparation runs share it. */
  prepare(reason: PreparationReason): Promise<void> {
    if (this.preparing) return this.preparing
    const preparation = this.prepareAdapters(reason).finally(() => {
      if (this.preparing === preparation) this.preparing = undefined
    })
    this.preparing = preparation
    return preparation
  }

  private async prepareAdapters(reason: PreparationReason) {
    const generation = ++this.generation
    for (const adapter of [...this.adapters]) {
      try {
        await within(
          this.prepareTimeout,
          this.prepareAdapter(adapter, reason, generation),
          "Document preparation timed out; operation cancelled",
        )
      } catch (error) {
        this.generation++
        throw error
      }
      if (this.generation !== generation) throw codedError("OVERTAKEN", "Document preparation cancelled")
    }
  }

  private async prepareAdapter(adapter: DocumentAdapter, reason: PreparationReason, generation: number) {
    try {
      await adapter.prepare(reason)
    } finally {
      // Nobody waits for this preparation any more: the view must not stay frozen.
      if (this.generation !== generation) adapter.resume()
    }
  }

  resumeAdapters() {
    this.generation++
    for (const adapter of [...this.adapters]) adapter.resume()
  }

  /** Ends the host's part of a preparation too. */
  async resume() {
    try {
      await this.api.cancel()
    } finally {
      this.resumeAdapters()
    }
  }

  async reportError(error: unknown, context: FailureContext): Promise<FailureDecision> {
    return (await this.onError?.(toError(error), context)) ?? "cancel"
  }

  /**
   * Runs an operation behind a preparation of all documents, after unsaved ones were saved or given up.
   * @param paths of the documents that the operation concerns; default: all
   */
  run<Result>(
    reason: PreparationReason,
    operation: () => Result | Promise<Result>,
    paths?: string[],
    {reportErrors = true}: RunOptions = {},
  ): Promise<Result> {
    const generation = this.operationGeneration
    this.operations++
    const result = this.pending
      .then(() => {
        if (this.operationGeneration !== generation) throw operationCancelled()
        return this.attempt(reason, operation, paths, reportErrors, true)
      })
      .finally(() => {
        this.operations--
      })
    this.pending = result.catch(() => {})
    return result
  }

  /** Settles when no operation runs or waits any more. */
  async idle() {
    while (this.busy) await this.pending
  }

  private async attempt<Result>(
    reason: PreparationReason,
    operation: () => Result | Promise<Result>,
    paths: string[] | undefined,
    reportErrors: boolean,
    isFirst: boolean,
  ): Promise<Result> {
    let started = false
    try {
      await this.prepare(reason)
      if (!(await this.resolve(reason, paths))) throw operationCancelled()
      started = true
      return await operation()
    } catch (error) {
      this.operationGeneration++
      const decision = reportErrors
        ? await this.reportError(error, {reason, paths, retryable: !started})
        : "cancel"
      if (started || !isFirst || decision === "cancel") throw error
    } finally {
      // The operation's own outcome counts.
      await this.api.endOperation().catch(error => console.error("Resuming the documents failed", error))
      this.resumeAdapters()
    }
    return this.attempt(reason, operation, paths, reportErrors, false)
  }

  /** Answers false when the user keeps unsaved edits and so declines the operation. */
  private async resolve(reason: PreparationReason, paths?: string[]): Promise<boolean> {
    // These leave every document open; a note that can't be saved must not hold up the others.
    if (reason === "sync" || reason === "mode" || reason === "detach") return true
    if (reason === "close" && this.resolveUnsaved) return this.resolveUnsaved(reason, paths)
    return this.api.resolve(reason, this.autoSave(), paths)
  }
}
