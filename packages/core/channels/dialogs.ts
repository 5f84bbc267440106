/** Plain pickers. Each answers null when the user cancels. */
import {notice, request} from "../channel"

export const selectDir = request<[startFolder?: string], string | null>("dialogs/selectDir")
export const selectFile = request<[], string | null>("dialogs/selectFile")
/** Asks where to save a Markdown file; proposes the name of the given path. */
export const saveFile = request<[path: string], string | null>("dialogs/saveFile")

/** How a window looks and speaks: the dialogs that the host shows follow it. */
export const matchWindow =
  notice<[look: {language: "en" | "zh-CN"; colorScheme: "light" | "dark"}]>("dialogs/matchWindow")
