/** Plain pickers. Each answers null when the user cancels. */
import {request} from "../channel"

export const selectDir = request<[startFolder?: string], string | null>("dialogs/selectDir")
export const selectFile = request<[], string | null>("dialogs/selectFile")
/** Asks where to save a Markdown file; proposes the name of the given path. */
export const saveFile = request<[path: string], string | null>("dialogs/saveFile")
