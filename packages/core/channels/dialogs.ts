/** Plain pickers. Each answers null when the user cancels. */
import {notice, request} from "../channel"
import type {FilePath} from "../file-path"

export const selectDir = request<[startFolder?: string], FilePath | null>("dialogs/selectDir")
/** Begins at a folder, or at a file in it. */
export const selectFile = request<[startPath?: string], FilePath | null>("dialogs/selectFile")
/** Asks where to save a Markdown file; proposes the name of the given path. */
export const saveFile = request<[path: string], FilePath | null>("dialogs/saveFile")

/** How a window looks and speaks. */
export interface WindowLook {
  language: "en" | "zh-CN"
  colorScheme: "light" | "dark"
  colors: {ground: string; surface: string; ink: string; accent: string}
}

/** The dialogs that the host shows follow the window. */
export const matchWindow = notice<[look: WindowLook]>("dialogs/matchWindow")
