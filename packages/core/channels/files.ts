/** Files and folders, reached by windows through the host. */
import {notice, request} from "../channel"

/**
 * Answer of every operation that changes something: these never reject. Codes: the system's own (such as
 * "ENOENT"), "EEXIST", "ECONFLICT", "EUNCERTAIN", "EDELETED", "DOCUMENT_MANAGED" and "FS_UNKNOWN_ERROR".
 */
export type FileResult = {success: true; data: true} | {success: false; message: string; code: string}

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

export type WatchEventName = "addFile" | "addDir" | "change" | "delFile" | "delDir"
export type WatchEvent = {event: WatchEventName; path: string} | {event: "error"; error: string}

const watchEvent = (name: WatchEvent["event"]) => notice<[event: WatchEvent]>(`files/watch/${name}`)

export const fileChannels = {
  // Reading: plain answers; a failure rejects with the system's error.
  readFile: request<[path: string], string>("files/read-file"),
  readBinaryFile: request<[path: string], Uint8Array>("files/read-binary-file"),
  readDir: request<[path: string], FolderEntry[]>("files/read-dir"),
  stat: request<[path: string], FileStatus>("files/stat"),
  exists: request<[path: string], boolean>("files/exists"),

  // The host's path rules.
  basename: request<[path: string], string>("files/basename"),
  dirname: request<[path: string], string>("files/dirname"),
  join: request<string[], string>("files/join"),
  relative: request<[from: string, to: string], string>("files/relative"),

  // Changing.
  /** Writes in place, and creates a missing file. */
  writeFile: request<[path: string, text: string], FileResult>("files/write-file"),
  writeBinaryFile: request<[path: string, bytes: Uint8Array], FileResult>("files/write-binary-file"),
  /** Replaces an existing file atomically; "ECONFLICT" when it no longer holds the expected text. */
  writeExistingFile: request<[path: string, text: string, expectedText?: string], FileResult>(
    "files/write-existing-file",
  ),
  /** Makes a new file; "EEXIST" when the path is taken. */
  create: request<[path: string, text?: string], FileResult>("files/create"),
  copy: request<[source: string, destination: string, options?: CopyOptions], FileResult>("files/copy"),
  move: request<[source: string, destination: string], FileResult>("files/move"),
  remove: request<[path: string], FileResult>("files/remove"),
  removeDir: request<[path: string], FileResult>("files/remove-dir"),
  mkdir: request<[path: string, options?: MakeFolderOptions], FileResult>("files/mkdir"),

  /** Watches a folder with all that is in it for the asking window. Rejects when it cannot be watched. */
  watchDir: request<[folder: string], {success: true; data: true}>("files/watch-dir"),
  unwatchDir: request<[folder: string], {success: true; data: true}>("files/unwatch-dir"),
  /** One notice a path, on the channel of its event. */
  watchEvents: {
    addFile: watchEvent("addFile"),
    addDir: watchEvent("addDir"),
    change: watchEvent("change"),
    delFile: watchEvent("delFile"),
    delDir: watchEvent("delDir"),
    error: watchEvent("error"),
  },
}
