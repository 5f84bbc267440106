import {onScopeDispose, reactive, ref, shallowRef} from "vue"
import {createTurns, type FilePath, isPathWithin, parentFolder, toFilePath} from "../../../packages/core"
import {notifyPlugin} from "../../../packages/plugin-core"
import {failureText, t} from "../../i18n"
import {fsApi} from "../../services"
import {usePluginMarketStore} from "../plugin-market/plugin-market"
import {WorkspaceResult} from "../workspace-result"
import {FileTreeManager} from "./file-tree-manager"
import {FileTreeWatcher, type FileTreeWatcherOptions} from "./file-tree-watcher"
import {createLazyFolders} from "./lazy-folders"
import {readFileTree, readTopOfTree} from "./read-file-tree"

/** Milliseconds between two looks whether a folder that vanished is back. */
const RETURN_INTERVAL = 2000

/** Reads a workspace folder; files that nothing here opens are left out. */
export async function buildWorkspaceTree(
  folder: string,
  isSupportedFile = usePluginMarketStore().isSupportedFile,
): Promise<FileTreeManager> {
  const path = toFilePath(folder.trim())
  if (!path) throw new Error("Workspace directory is empty")
  return new FileTreeManager(await readFileTree(path, 0, isSupportedFile))
}

interface WorkspaceTreeOptions extends Pick<FileTreeWatcherOptions, "onDelete" | "onRestore"> {
  isSupportedFile(path: string): boolean
  /** The old folder, or undefined, and the one that the window shows from now on. */
  onSwitch(from: string | undefined, to: string, keepExtensionTabs: boolean): void
  /** The folder was read anew. */
  onRebuild(manager: FileTreeManager): void
}

/** The folder that a window works on, read into a tree that follows the disk. */
export function createWorkspaceTree({
  isSupportedFile,
  onDelete,
  onRestore,
  onSwitch,
  onRebuild,
}: WorkspaceTreeOptions) {
  const workDir = ref<FilePath>()
  const treeManager = shallowRef<FileTreeManager | null>(null)
  const loadError = ref<string | null>(null)
  /** Raised by every change on disk. */
  const contentRevision = ref(0)
  const lazyFolders = createLazyFolders(treeManager, isSupportedFile)

  let watcher: FileTreeWatcher | undefined
  /** One folder is read at a time. */
  const exclusively = createTurns()
  let refreshing: Promise<WorkspaceResult> | undefined
  /** Settles when the folder shown last has been read with all below it. */
  let whole: Promise<WorkspaceResult>
  let isRefreshWanted = false
  let returning: ReturnType<typeof setTimeout> | undefined
  /** Folders whose missing watch the user knows of. */
  const unwatched = new Set<string>()

  function tellUnwatched(folder: string, error: unknown) {
    console.error("[fs-watch] could not watch", folder, error)
    if (unwatched.has(folder)) return
    unwatched.add(folder)
    notifyPlugin({
      type: "warning",
      title: t("ui.file_tree_watch_failed"),
      content: t("ui.file_tree_watch_failed_detail", {folder}),
    })
  }

  const createWatcher = (folder: string) =>
    new FileTreeWatcher(folder, {
      onResync: refreshTree,
      onDelete,
      onRestore,
      onAdd: lazyFolders.arrive,
      isSupported: isSupportedFile,
      onEvent: () => {
        contentRevision.value++
      },
    })

  /** Watches first and reads then, so that no change falls in between. The caller attaches the tree. */
  async function readWatched(folder: string, folderWatcher: FileTreeWatcher) {
    let failure: unknown
    if (folderWatcher.isWatching) folderWatcher.detach()
    else
      await folderWatcher.start().catch(error => {
        failure = error
      })
    try {
      const manager = reactive(await buildWorkspaceTree(folder, isSupportedFile)) as FileTreeManager
      if (failure) tellUnwatched(folder, failure)
      return manager
    } catch (error) {
      await folderWatcher.stop()
      throw error
    }
  }

  /**
   * Shows another folder as soon as its top is read; the rest follows by itself. The open tabs stay.
   * @param isCurrent answers false when the caller has moved on: the old folder then stays
   */
  async function showFolder(
    folder: string,
    keepExtensionTabs = false,
    isCurrent: () => boolean = () => true,
  ): Promise<WorkspaceResult> {
    const path = toFilePath(folder.trim())
    if (!path) {
      loadError.value = "Workspace directory is empty"
      return WorkspaceResult.EMPTY_WORK_DIR
    }
    const result = await exclusively(() => switchTo(path, keepExtensionTabs, isCurrent))
    if (result === WorkspaceResult.SUCCESS) whole = refreshTree()
    return result
  }

  /** The same, for those who need the whole tree. */
  async function setWorkDir(...args: Parameters<typeof showFolder>): Promise<WorkspaceResult> {
    const result = await showFolder(...args)
    return result === WorkspaceResult.SUCCESS ? whole : result
  }

  async function switchTo(
    path: FilePath,
    keepExtensionTabs: boolean,
    isCurrent: () => boolean,
  ): Promise<WorkspaceResult> {
    let manager: FileTreeManager
    try {
      manager = new FileTreeManager(await readTopOfTree(path, isSupportedFile))
    } catch (error) {
      console.error("load workspace tree failed", path, error)
      loadError.value = failureText(error)
      return WorkspaceResult.FILE_SYSTEM_ERROR
    }
    if (!isCurrent()) return WorkspaceResult.CANCELLED
    await watcher?.stop()
    watcher = undefined
    const from = workDir.value
    workDir.value = path
    treeManager.value = reactive(manager) as FileTreeManager
    lazyFolders.openOnly(manager, new Set([manager.getRoot().path]))
    loadError.value = null
    onSwitch(from, path, keepExtensionTabs)
    return WorkspaceResult.SUCCESS
  }

  /** Reads the folder anew. Calls that come meanwhile share the run and cause one more. */
  function refreshTree(): Promise<WorkspaceResult> {
    isRefreshWanted = true
    refreshing ??= (async () => {
      let result: WorkspaceResult = WorkspaceResult.SUCCESS
      while (isRefreshWanted) {
        isRefreshWanted = false
        result = await exclusively(rebuildFileTree)
      }
      return result
    })().finally(() => {
      refreshing = undefined
    })
    return refreshing
  }

  async function rebuildFileTree(): Promise<WorkspaceResult> {
    const folder = workDir.value
    if (!folder) return WorkspaceResult.NO_WORK_DIR
    const current = watcher ?? createWatcher(folder)
    try {
      const manager = await readWatched(folder, current)
      lazyFolders.openOnly(manager, lazyFolders.openFolders())
      if (treeManager.value) manager.takeDraft(treeManager.value)
      treeManager.value = manager
      loadError.value = null
      watcher = current
      onRebuild(manager)
      current.attach(manager)
      return WorkspaceResult.SUCCESS
    } catch (error) {
      console.error("refresh workspace tree failed", error)
      treeManager.value = null
      watcher = undefined
      loadError.value = failureText(error)
      awaitReturn(folder)
      return WorkspaceResult.FILE_SYSTEM_ERROR
    }
  }

  /** A drive or folder that was away for a while comes back by itself. */
  function awaitReturn(folder: string) {
    clearTimeout(returning)
    returning = setTimeout(async () => {
      const isAwaited = () => workDir.value === folder && !treeManager.value
      if (!isAwaited()) return
      if (await fsApi.exists(folder).catch(() => false)) void refreshTree()
      else if (isAwaited()) awaitReturn(folder)
    }, RETURN_INTERVAL)
  }

  /** Opens the folders on the way to a path. */
  function revealPathInTree(path: FilePath) {
    const manager = treeManager.value
    if (!manager) return
    const root = manager.getRoot().path
    for (let folder = parentFolder(path); isPathWithin(folder, root); folder = parentFolder(folder)) {
      const node = manager.findNode(folder)
      if (node) node.isOpen = true
      else lazyFolders.openLater(folder)
      if (parentFolder(folder) === folder) break
    }
  }

  onScopeDispose(() => {
    clearTimeout(returning)
    void watcher?.stop()
  })

  return {
    workDir,
    treeManager,
    loadError,
    contentRevision,
    showFolder,
    setWorkDir,
    refreshTree,
    revealPathInTree,
    openOnly: lazyFolders.openOnly,
  }
}
