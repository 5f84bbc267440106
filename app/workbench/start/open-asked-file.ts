import {baseName, hasCode} from "../../../packages/core"
import {showNotice} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {enterText, fsApi} from "../../services"
import {type OpenFileOptions, openFileByPath} from "../../stores"
import {openFolderInNewWindow} from "../explorer/open-in-new-window"

/** Opens a file that the user has named on the command line or chosen in the desktop, to write in it. */
export const enterAskedFile = (path: string) => enterText(path, {open: () => openAskedFile(path)})

/**
 * Opens a file that was asked for outside the window; a folder gets a window of its own. What can't be opened is told of,
 * and holds nothing up.
 * @returns whether a file shows here
 */
export async function openAskedFile(path: string, options?: OpenFileOptions): Promise<boolean> {
  try {
    if (await openFileByPath(path, options)) return true
    if ((await fsApi.stat(path)).isDirectory) await openFolderInNewWindow(path)
  } catch (error) {
    const content = hasCode(error, "ENOENT") ? t("screens.start.no_such_file", {path}) : failureText(error)
    showNotice("error", {title: baseName(path), content, duration: 10_000})
  }
  return false
}
