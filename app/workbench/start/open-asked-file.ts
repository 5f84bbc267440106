import {baseName, hasCode} from "../../../packages/core"
import {showNotice} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {type OpenFileOptions, openFileByPath} from "../../stores"

/** Opens a file that was asked for outside the window. One that can't be opened is told of, and holds nothing up. */
export async function openAskedFile(path: string, options?: OpenFileOptions): Promise<boolean> {
  try {
    return await openFileByPath(path, options)
  } catch (error) {
    const content = hasCode(error, "ENOENT") ? t("screens.start.no_such_file", {path}) : failureText(error)
    showNotice("error", {title: baseName(path), content, duration: 10_000})
    return false
  }
}
