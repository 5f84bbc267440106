/** Searching a folder. Results are streamed; the window acknowledges each event when it is done with it. */
import {event, request} from "../channel"
import type {FailureReport} from "../failures"
import type {FilePath} from "../file-path"

export type SearchKind = "text" | "files"

export interface SearchRequest {
  /** Folder to search. */
  root: string
  pattern: string
  /** Glob patterns relative to the root; empty: everything. */
  includes?: string[]
  excludes?: string[]
  /** Obey .gitignore and .ignore files. */
  useIgnoreFiles?: boolean
  caseSensitive?: boolean
  wholeWord?: boolean
  regex?: boolean
  maxResults?: number
  /** Files above this size are left out: bytes on disk, UTF-16 code units of an unsaved text. */
  maxFileSize?: number
}

/** Both zero-based; `character` counts UTF-16 code units. */
export interface TextPosition {
  line: number
  character: number
}

export interface FileMatch {
  kind: "file"
  path: FilePath
  /** Relative to the root, with "/" separators. */
  relativePath: string
}

export interface TextMatch {
  kind: "text"
  path: FilePath
  relativePath: string
  /** The match's line, or the part of a long line around the match. */
  preview: string
  /** Where the match stands in the preview. */
  previewStart: number
  previewEnd: number
  range: {start: TextPosition; end: TextPosition}
  /** UTF-16 offsets into the text as it is, and into what editors hold of it: line feeds only, no byte order mark. */
  offsets: {start: number; end: number; normalizedStart: number; normalizedEnd: number}
  /** "document": found in the text of an open, unsaved document. */
  source: "disk" | "document"
  documentId?: string
  revision?: number
  /** The file as it was searched; only for matches read from disk. */
  diskVersion?: {size: number; mtimeMs: number}
}

export type SearchMatch = FileMatch | TextMatch

export interface SearchSummary extends Partial<FailureReport> {
  status: "completed" | "cancelled" | "failed"
  resultCount: number
  /** More results exist than were asked for. */
  limitHit: boolean
  elapsedMs: number
}

export type SearchEvent =
  | {type: "results"; matches: SearchMatch[]}
  | {type: "warning"; message: string}
  | {type: "complete"; summary: SearchSummary}

export interface SearchMessage {
  /** The session id that the window chose. */
  id: string
  /** 1, 2, … in each session. */
  sequence: number
  event: SearchEvent
}

export const startSearch = request<[id: string, kind: SearchKind, request: SearchRequest], void>(
  "search/start",
)
/** Every event but "complete" waits for this, at most 10 seconds. */
export const acknowledgeSearch = request<[id: string, sequence: number], void>("search/acknowledge")
export const cancelSearch = request<[id: string], void>("search/cancel")
export const searchEvent = event<[message: SearchMessage]>("search/event")
