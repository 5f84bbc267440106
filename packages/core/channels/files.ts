/** Files and folders, reached by windows through the host. */

import {event, request} from "../channel"
import type {FailureReport} from "../failures"
import type {FilePath} from "../file-path"

/**
 * Answer of every operation that changes something: these never reject. Codes: the system's own (such as
 * "ENOENT"), "EEXIST", "ECONFLICT", "EUNCERTAIN", "EDELETED", "DOCUMENT_MANAGED" and "FS_UNKNOWN_ERROR".
 */
export type FileResult<Data = true> =
  {success: true; data: Data} | ({success: false; code: string} & FailureReport)

/** What has become of something that a user wanted to delete. */
export type Removal = "trashed" | "deleted" | "kept"

/** Status of a path; of the target where the path is a symbolic link, but for `isSymbolicLink`. */
export interface FileStatus {
  size: number
  dev: number
  ino: number
  isFile: boolean
  isDirectory: boolean
  isSymbolicLink: boolean
  mtime: Date
  ctime: Date
  atime: Date
  birthtime: Date
}

export interface FolderEntry {
  name: string
  isFile: boolean
  isDirectory: boolean
  isSymbolicLink: boolean
}

export interface CopyOptions {
  /** Replace files that exist at the destination. Default true; false makes the copy fail there. */
  overwrite?: boolean
}

export interface MakeFolderOptions {
  /** Make missing parents too, and accept a folder that exists. Default false. */
  recursive?: boolean
}

// Reading: plain answers; a failure rejects with the system's error.
export const readFile = request<[path: string], string>("files/readFile")
export const readBinaryFile = request<[path: string], Uint8Array>("files/readBinaryFile")
export const readDir = request<[path: string], FolderEntry[]>("files/readDir")
/** Lists several folders: the entries of each, or why it cannot be listed. */
export const readDirs = request<[paths: string[]], (FolderEntry[] | Error)[]>("files/readDirs")
export const stat = request<[path: string], FileStatus>("files/stat")
export const exists = request<[path: string], boolean>("files/exists")
/** Whether the user may change the file, or what is in the folder. */
export const isWritable = request<[path: string], boolean>("files/isWritable")
/** Names the file at each path; paths that lead to the same one get the same name. */
export const identify = request<[paths: string[]], string[]>("files/identify")
/** The place of a file that no link leads to. */
export const realPath = request<[path: string], string>("files/realPath")

// The host's path rules.
export const basename = request<[path: string], string>("files/basename")
export const dirname = request<[path: string], string>("files/dirname")
export const join = request<string[], string>("files/join")
export const relative = request<[from: string, to: string], string>("files/relative")

// Changing.
/** Puts a file there, in place of the one or the link that has the name. */
export const writeFile = request<[path: string, text: string], FileResult>("files/writeFile")
export const writeBinaryFile = request<[path: string, bytes: Uint8Array], FileResult>("files/writeBinaryFile")
/** Replaces an existing file atomically; "ECONFLICT" when it no longer holds the expected text. */
export const writeExistingFile = request<[path: string, text: string, expectedText?: string], FileResult>(
  "files/writeExistingFile",
)
/** Makes a new file; "EEXIST" when the path is taken. */
export const create = request<[path: string, text?: string], FileResult>("files/create")
export const copy = request<[source: string, destination: string, options?: CopyOptions], FileResult>(
  "files/copy",
)
export const move = request<[source: string, destination: string], FileResult>("files/move")
/** Moves a file or folder to the desktop's trash. Where there is none, asks whether to delete it for good. */
export const moveToTrash = request<[path: string], FileResult<Removal>>("files/moveToTrash")
/** Deletes for good, like `removeDir`. */
export const remove = request<[path: string], FileResult>("files/remove")
export const removeDir = request<[path: string], FileResult>("files/removeDir")
export const mkdir = request<[path: string, options?: MakeFolderOptions], FileResult>("files/mkdir")

// Watching.
export interface WatchOptions {
  /** Also all that is in the folders below. Default true. */
  isDeep?: boolean
}

/** Watches a folder for the asking window. Rejects when it cannot be watched. */
export const watchDir = request<[folder: string, options?: WatchOptions], {success: true; data: true}>(
  "files/watchDir",
)
export const unwatchDir = request<[folder: string, options?: WatchOptions], {success: true; data: true}>(
  "files/unwatchDir",
)

export type WatchEventName = "addFile" | "addDir" | "change" | "delFile" | "delDir"
export type WatchEvent =
  | {
      event: WatchEventName
      path: FilePath
      /** "addDir": the folder is a link, behind which nobody watches. */
      isLink?: boolean
    }
  | {event: "error"; error: string}

const watchEvent = (name: WatchEvent["event"]) => event<[event: WatchEvent]>(`files/watch/${name}`)

/** Each event comes on its own channel, one message a path. */
export const watchEvents = {
  addFile: watchEvent("addFile"),
  addDir: watchEvent("addDir"),
  change: watchEvent("change"),
  delFile: watchEvent("delFile"),
  delDir: watchEvent("delDir"),
  error: watchEvent("error"),
}
