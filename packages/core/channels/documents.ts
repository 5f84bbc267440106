/** Opening, editing and saving documents, and preparing them before a window closes or a path changes. */
import {event, request} from "../channel"
import type {
  ContentRequest,
  DocumentFacts,
  DocumentState,
  PatchRequest,
  SaveResult,
  SentDocumentState,
} from "../documents"

/** Why documents are prepared: their pending input reaches the host and editing pauses. */
export type PreparationReason =
  "close" | "quit" | "update" | "transfer" | "sync" | "detach" | "delete" | "rename" | "workspace" | "mode"

export interface PreparationRequest {
  id: string
  reason: PreparationReason
  /** The window goes away afterwards and saves its own state first. */
  finalizesWindow: boolean
}

export interface DiscardOptions {
  skipConfirm?: boolean
  /** Fail when the file no longer holds this text. */
  expectedDisk?: string
}

/** The page takes preparation requests from now on, even without an open document. */
export const ready = request<[], void>("documents/ready")
export const read = request<[path: string], string>("documents/read")
export const open = request<[path: string, options?: {createOnSave?: boolean}], DocumentState>(
  "documents/open",
)
/** Whether the host holds a text for the path, if only that of a file that is gone. */
export const isHeld = request<[path: string], boolean>("documents/isHeld")
export const edit = request<[edit: ContentRequest], DocumentState>("documents/edit")
/** The answer has no text when the batches produced the newest revision. */
export const patch = request<[edit: PatchRequest], SentDocumentState>("documents/patch")
export const freeze = request<[], void>("documents/freeze")
export const save = request<
  [documentId: string, force?: boolean, expectedDisk?: string, recreate?: boolean],
  SaveResult<SentDocumentState>
>("documents/save")
/** `mayReplace`: the user has agreed to lose the file at the path. */
export const saveAs = request<[documentId: string, path: string, mayReplace?: boolean], DocumentState>(
  "documents/saveAs",
)
export const versions = request<[documentId: string], {disk: string; current: string}>("documents/versions")
/** The documents that the window has open. Their texts may be long, and stay where they are. */
export const list = request<[], DocumentFacts[]>("documents/list")
/** A document that the window has open, with its text. */
export const state = request<[documentId: string], DocumentState>("documents/state")
export const release = request<[documentId: string, discard?: boolean, keepUnsaved?: boolean], void>(
  "documents/release",
)
/** Answers null when the user declined. */
export const discard = request<[documentId: string, options?: DiscardOptions], DocumentState | null>(
  "documents/discard",
)
/** Answers false when the user cancelled or a save failed for good. */
export const resolve = request<[reason: PreparationReason, autoSave: boolean, paths?: string[]], boolean>(
  "documents/resolve",
)
/** Ends this window's preparations as cancelled by the user and lets it edit again. */
export const cancel = request<[], void>("documents/cancel")
/** Lets this window edit again after an operation of its own. A preparation that runs meanwhile goes on. */
export const endOperation = request<[], void>("documents/endOperation")
export const takeOver = request<[documentId: string], DocumentState>("documents/takeOver")
export const prepared = request<[id: string, error?: Error], void>("documents/prepared")
/** Stops the time limit of a preparation: the user is deciding. `show` brings the window up in any case. */
export const awaitingDecision = request<[id: string, show?: boolean], void>("documents/awaitingDecision")

/** Without the text when only facts about the document have changed. */
export const changed = event<[state: SentDocumentState]>("documents/changed")
export const prepare = event<[request: PreparationRequest]>("documents/prepare")
export const resume = event<[]>("documents/resume")
