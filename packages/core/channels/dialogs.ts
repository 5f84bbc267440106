/** Plain pickers. Each answers null when the user cancels. */
import {request} from "../channel"

export const dialogChannels = {
  selectDir: request<[startFolder?: string], string | null>("dialogs/select-dir"),
  selectFile: request<[], string | null>("dialogs/select-file"),
  /** Asks where to save a Markdown file; proposes the name of the given path. */
  saveFile: request<[path: string], string | null>("dialogs/save-file"),
}
