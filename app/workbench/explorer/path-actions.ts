/*
 * Copies a path to the clipboard or shows it in the desktop's file manager. Failures of either are
 * logged and end in a message instead of reaching the caller.
 */
import {showMessage} from "../../elements/feedback"
import {t} from "../../i18n"
import {shellApi} from "../../services"

export async function copyPath(path: string) {
  try {
    await navigator.clipboard.writeText(path)
    showMessage("success", t("ui.file_tree_path_copied"))
  } catch (error) {
    console.error("copy path failed", error)
    showMessage("error", t("ui.file_tree_copy_path_failed"))
  }
}

/** Shows a path in the desktop's file manager; a folder can be opened itself instead. */
export async function revealPath(path: string, {opensFolder = false} = {}) {
  try {
    // A non-empty answer from openPath counts as a failure; void discards whatever
    // showItemInFolder answers.
    const error = opensFolder ? await shellApi.openPath(path) : void (await shellApi.showItemInFolder(path))
    if (error) throw new Error(error)
  } catch (error) {
    console.error("reveal failed", error)
    showMessage("error", t("ui.file_tree_reveal_failed"))
  }
}
