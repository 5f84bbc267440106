import type {PreparationReason} from "../../../packages/core/channels/documents"
import type {BridgeGetter} from "../bridge"
import type {DocumentsApi} from "./documents-api"
import type {DocumentLifecycle} from "./lifecycle"

export type {PreparationReason}

/** What a view with a document registers, so that its input is complete before documents change hands. */
export interface DocumentAdapter {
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

/** The road to the documents of one window: this page's own, or of a window that it opened. */
export interface WindowDocuments {
  api: DocumentsApi
  lifecycle: DocumentLifecycle
  bridge: BridgeGetter
  /** Whether the window answers the host's preparation requests. */
  started: boolean
}
