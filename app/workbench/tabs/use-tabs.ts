import {computed} from "vue"
import {type FileNode, useExtensionTabsStore, useFileTreeStore} from "../../stores"
import {fileIcon} from "../file-icon"
import {useTabLabels} from "./use-tab-labels"

/** The open tabs in the order of the row, and how they are closed. */
export function useTabs(failedPaths: () => ReadonlySet<string> | undefined) {
  const tree = useFileTreeStore()
  const extensions = useExtensionTabsStore()

  const isPinned = (path: string) => tree.isPinned(path)
  const hasFailed = (file: FileNode) => failedPaths()?.has(file.path) ?? false

  /** Pinned tabs first, each group in its own order. */
  const files = computed(() => [
    ...tree.opendFiles.filter(file => isPinned(file.path)),
    ...tree.opendFiles.filter(file => !isPinned(file.path)),
  ])

  /** A pinned tab stays; closing one in the background leaves the front one where it is. */
  async function close(file: FileNode) {
    if (isPinned(file.path)) return
    if (hasFailed(file)) return tree.forceRemoveOpenedFile(file)
    const front = extensions.activeId
    await tree.removeOpenedFiles(file)
    if (front) extensions.openPlugin(front)
  }

  return {
    ...useTabLabels(),
    files,
    isPinned,
    hasFailed,
    isActive: (file: FileNode) => !extensions.activeId && tree.activeFile?.path === file.path,
    iconOf: (file: FileNode) => fileIcon(file.path),
    close,
    /** Answers false when the user kept unsaved documents open. */
    closeWhere: (closes: (file: FileNode) => boolean) =>
      tree.removeOpenedFilesByPredicate(closes, new Set(failedPaths())),
  }
}

export type Tabs = ReturnType<typeof useTabs>
