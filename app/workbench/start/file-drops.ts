import {baseName, errorFrom, hasCode, toFilePath} from "../../../packages/core"
import {showNotice} from "../../elements/feedback"
import {t} from "../../i18n"
import {enterText, filePathApi, fsApi} from "../../services"
import {openFileByPath, useFileTreeStore} from "../../stores"
import {copyWithUniqueName, targetFolderFor} from "../explorer/file-operations"
import {installFileDropHandler} from "../explorer/install-file-drop-handler"

/** Copies a dropped file into the folder of the row under the pointer. */
async function importFile(path: string, row: HTMLElement | null) {
  const tree = useFileTreeStore()
  if (!(await fsApi.stat(path)).isFile) throw new Error(t("ui.file_tree_drop_files_only"))
  const node =
    row && !row.dataset.draft ? tree.treeManager?.findNode(toFilePath(row.dataset.filePath!)) : null
  const folder = targetFolderFor(node, tree.workDir ?? toFilePath(""))
  const copy = await copyWithUniqueName(
    {path: toFilePath(path), name: baseName(path), isDirectory: false},
    folder,
  )
  if (copy.result.success) return tree.revealPathInTree(copy.path)
  throw hasCode(copy.result, "EEXIST")
    ? new Error(t("ui.file_tree_copy_name_unavailable"))
    : errorFrom(copy.result)
}

/** A note that is being written takes files as links and pictures. */
function isInNote(target: EventTarget | null) {
  const editor = target instanceof Element ? target.closest("[data-qz-editor=markdown]") : null
  return editor?.querySelector<HTMLElement>(".cm-content")?.isContentEditable === true
}

/** Files dropped on the file tree are imported, those on a note linked; elsewhere they open as temporary tabs. */
export function acceptFileDrops(enabled: () => boolean) {
  return installFileDropHandler(window, {
    enabled,
    isTaken: isInNote,
    getPathForFile: filePathApi.getPathForFile,
    openFile: path => enterText(path, {open: () => openFileByPath(path, {temporary: true})}),
    getDropHandler(target) {
      const element = target instanceof Element ? target : null
      if (!element?.closest("[data-file-tree-drop]") || !useFileTreeStore().treeManager) return undefined
      const row = element.closest<HTMLElement>("[data-file-path]")
      return path => importFile(path, row)
    },
    onError: (error, nameOrPath) =>
      showNotice("error", {title: nameOrPath, content: String(error), duration: 8000}),
  })
}
