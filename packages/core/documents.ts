/** The part of the documents service that host and windows must agree on. */
import {codedError} from "./errors"
import type {FailureReport} from "./failures"
import type {FilePath} from "./file-path"

/** "conflict": the file holds another text than the one that the unsaved edits started from. */
export type ResourceState = "present" | "missing" | "conflict"

/** An open document as the host knows it. Texts stay exactly as read, with their line endings and byte order mark. */
export interface DocumentState {
  documentId: string
  /** The path by which its window opened it, which may lead over links. */
  path: FilePath
  /** Raised when the document moves to another path. */
  pathEpoch: number
  /** Raised by every change of the text. */
  revision: number
  /** The revision whose text is on disk. */
  persistedRevision: number
  content: string
  resourceState: ResourceState
  /** The revision that discarding the edits of a missing document produced: there is nothing left to save. */
  discardedMissingRevision?: number
  /** Some of the file's bytes are no UTF-8: the text can be read, but not written back. */
  isLossy?: true
  /** The file does not exist yet; the first save creates it. */
  pendingCreation?: true
  /** The host's number of the window that may edit. */
  writerId: number | null
  /** Raised when the right to edit changes hands. */
  leaseEpoch: number
  /** Refuses edits while its window prepares an operation. */
  frozen: boolean
  /** Raised by every notice. */
  stateVersion?: number

  /** Added for the receiving window: whether it may edit. */
  writable?: boolean
  /** Added to the notice of an edit. */
  operationId?: string
  /** Added to the notice of a move. */
  previousPath?: FilePath
}

/** Replaces the text between two offsets, counted in UTF-16 code units. */
export interface DocumentChange {
  from: number
  to: number
  insert: string
}

/** Ascending changes that don't overlap; all offsets refer to the text before the batch. */
export type ChangeBatch = DocumentChange[]

interface EditBase {
  documentId: string
  /** Repeating an operation id is answered without applying the edit again. */
  operationId: string
  baseRevision: number
  pathEpoch: number
  leaseEpoch: number
}

/** An edit by change batches, which apply one after the other. */
export interface PatchRequest extends EditBase {
  batches: ChangeBatch[]
}

/** An edit that replaces the whole text. */
export interface ContentRequest extends EditBase {
  content: string
}

export type EditRequest = PatchRequest | ContentRequest

/** A state on its way to a window, without the text when the window has it already. */
export type SentDocumentState = DocumentFacts & {content?: string}

/** All that is known of a document but its text. */
export type DocumentFacts = Omit<DocumentState, "content">

export type SaveResult<State = DocumentState> = {
  /** The document after the attempt. */
  snapshot: State
} & (
  | {status: "saved"; revision: number}
  | {status: "unchanged"; revision: number}
  | ({status: "cancelled" | "missing" | "conflict" | "uncertain" | "failed"} & FailureReport)
)

export const DOCUMENT_CLOSE_CANCELLED = "Document close cancelled by user"

/** Ends what was going on without a word to the user, who wanted it. */
export const closeCancelled = () => codedError("CANCELLED", DOCUMENT_CLOSE_CANCELLED)

const invalidChanges = () => new Error("Invalid document changes")

/** Throws unless the changes are well formed, in order and inside a text of this length. */
export function assertChangeBatch(batch: ChangeBatch, length: number) {
  if (!Array.isArray(batch)) throw invalidChanges()
  let cursor = 0
  for (const change of batch) {
    if (typeof change !== "object" || change === null) throw invalidChanges()
    const {from, to, insert} = change
    const inOrder = Number.isSafeInteger(from) && Number.isSafeInteger(to) && from >= cursor && to >= from
    if (!inOrder || to > length || typeof insert !== "string") throw invalidChanges()
    cursor = to
  }
}

function applyBatch(text: string, batch: ChangeBatch): string {
  assertChangeBatch(batch, text.length)
  let result = ""
  let cursor = 0
  for (const {from, to, insert} of batch) {
    result += text.slice(cursor, from) + insert
    cursor = to
  }
  return result + text.slice(cursor)
}

/** Returns the text after all batches. Throws when a change is malformed, out of order or out of range. */
export function applyDocumentChanges(text: string, batches: ChangeBatch[]): string {
  if (!Array.isArray(batches)) throw invalidChanges()
  return batches.reduce(applyBatch, text)
}

type Persistence = Pick<
  DocumentState,
  "revision" | "persistedRevision" | "resourceState" | "discardedMissingRevision"
>

/** Whether closing the document would lose something that the user has not given up. */
export function isDocumentDirty(state: Persistence): boolean {
  if (state.revision !== state.persistedRevision) return true
  if (state.resourceState === "missing") return state.discardedMissingRevision !== state.revision
  return state.resourceState !== "present"
}
