import type {FileFilter, MessageBoxOptions} from "../types"

/** What dialog pages ask of the shell; nobody else is answered. */
export const dialogChannels = {
  answer: "shell/dialog/answer",
  /** The page's true height, when the window was opened with an estimate. */
  fit: "shell/dialog/fit",
  places: "shell/dialog/places",
  list: "shell/dialog/list",
  createFolder: "shell/dialog/create-folder",
  canBeName: "shell/dialog/can-be-name",
  isTaken: "shell/dialog/is-taken",
} as const

export interface PickerOptions {
  kind: "folder" | "files" | "save"
  title: string
  /** Folder, or a file in it that is chosen or whose name is proposed. */
  startPath: string
  buttonLabel?: string
  filters: FileFilter[]
  isMultiple: boolean
}

export type DialogRequest =
  | {type: "message"; options: MessageBoxOptions & {defaultButton: number; cancelButton: number}}
  | {type: "picker"; options: PickerOptions}

export interface Place {
  name: "home" | "desktop" | "documents" | "downloads" | "pictures" | "computer" | "drive"
  path: string
}

export interface FolderEntry {
  name: string
  isFolder: boolean
  /** In bytes. */
  size: number
  /** In milliseconds since the epoch. */
  modified: number
}

export interface FolderListing {
  path: string
  /** What comes before a name to make it a path: the folder with its separator. */
  prefix: string
  /** The folders from the root to this one. */
  trail: {name: string; path: string}[]
  entries: FolderEntry[]
  /** The file that was asked for instead of its folder; it may not exist yet. */
  fileName?: string
}
