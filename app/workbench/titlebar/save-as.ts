import {errorFrom, hasCode, samePath} from "../../../packages/core"
import {t} from "../../i18n"
import {currentDocumentText, dialogApi, fsApi, pendingPaths} from "../../services"
import {editorRepo} from "../../views"

/** Writes what the user sees of a file to another one. The first file, and the work on it, stay as they are. */
export async function saveAs(path: string) {
  const target = await dialogApi.saveFile(path)
  if (!target) return
  await editorRepo.settle()
  const shown = currentDocumentText.value
  // The file itself, where it holds everything: its text may be in an encoding that is shown wrongly.
  const isAhead = samePath(shown.path, path) && (pendingPaths.has(shown.path) || !(await fsApi.exists(path)))
  const result = await (isAhead ? fsApi.writeFile(target, shown.text) : fsApi.copy(path, target))
  if (hasCode(result, "DOCUMENT_MANAGED")) throw new Error(t("screens.save_as.file_is_open"))
  if (!result.success) throw errorFrom(result)
}
