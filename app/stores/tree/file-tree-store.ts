/*
 * Joins one workspace tree with the list of open tabs, so that a file in both is one shared node
 * object. Rebuilds, moves and deletions pass through here, because each has to change tree, tabs,
 * pins and active file together. Saving reduces that state to a record of paths, while restoring,
 * taking over other records and showing a recent file all end in the same function, which replaces
 * the tab list. It needs a tree manager to exist first, as tabs are looked up in the tree before
 * the disk is asked.
 */
import {defineStore} from "pinia"
import {watch} from "vue"
import {
  errorFrom,
  type FilePath,
  hasCode,
  isOnForeignMachine,
  isPathWithin,
  pathKey,
  toFilePath,
} from "../../../packages/core"
import type {FileResult, Removal} from "../../../packages/core/channels/files"
import {documentLifecycle, documentsApi, fsApi} from "../../services"
import type {JsonStateFile} from "../../services/state-files"
import {usePluginMarketStore} from "../plugin-market/plugin-market"
import {useRecentOpenStore} from "../state/recent-open"
import {useExtensionTabsStore} from "../workspace/extension-tabs"
import {WorkspaceResult} from "../workspace-result"
import {assertFileNode, FileNode} from "./file-node"
import type {FileTreeManager} from "./file-tree-manager"
import {createOpenTabs} from "./open-tabs"
import {joinWindowContents, readWindowContents, recordedFolder, type WindowContents} from "./window-contents"
import {createWorkspaceTree} from "./workspace-tree"

/** The window's workspace folder and its open files. */
export const useFileTreeStore = defineStore("window-file-tree-store", () => {
  const extensionTabs = useExtensionTabsStore()
  const market = usePluginMarketStore()
  const recentOpen = useRecentOpenStore()
  // The callbacks name `tabs`, which is only declared below, since the tabs in turn need
  // `tree.revealPathInTree`. This works as long as they run later: a call during
  // `createWorkspaceTree` itself would hit an uninitialised constant.
  const tree = createWorkspaceTree({
    isSupportedFile: market.isSupportedFile,
    onDelete: path => tabs.discardDeletedPath(path),
    onRestore: path => tabs.restorePath(path),
    onSwitch(from, to, keepExtensionTabs) {
      // Compares keys, not raw paths, so two spellings with the same key are no switch. A missing
      // earlier folder counts as the empty string.
      const hasChanged = pathKey(from ?? "") !== pathKey(to)
      if (hasChanged && !keepExtensionTabs) extensionTabs.closeAll()
    },
    onRebuild: manager => takeNodesFrom(manager),
  })
  const tabs = createOpenTabs(tree.revealPathInTree)
  const {treeManager, workDir} = tree
  const {
    opendFiles,
    activeFile,
    pinnedPaths,
    selectedPath,
    closeOpenedFile,
    discardDeletedPath,
    restorePath,
  } = tabs

  /** Tabs hold the tree's own nodes where it has them. */
  function takeNodesFrom(manager: FileTreeManager) {
    const activePath = activeFile.value?.path
    // A tab without a node in the new tree stays as it is. For the others the two tab settings are
    // carried over to the node, because a freshly built one does not have them.
    opendFiles.value = opendFiles.value.map(tab => {
      const node = manager.findNode(tab.path)
      if (!node) return tab
      if (tab.keepWorkspace) node.keepWorkspace = true
      if (tab.tabPresentation) node.tabPresentation = tab.tabPresentation
      return node
    })
    // Only supported files inside the workspace are judged by the tree. A missing node means a
    // deleted file, except for a tab that is created on save, or in a lazy folder, where the tree
    // holds only what was opened.
    for (const tab of opendFiles.value) {
      if (!isPathWithin(tab.path, workDir.value!) || !market.isSupportedFile(tab.path)) continue
      if (manager.findNode(tab.path)) restorePath(tab.path)
      else if (!tab.createOnSave && !manager.isLazy(tab.path)) discardDeletedPath(tab.path)
    }
    const openPaths = new Set(opendFiles.value.map(tab => tab.path))
    pinnedPaths.value = pinnedPaths.value.filter(path => openPaths.has(path))
    // The path was read before the swap. Looking it up again makes the active file the same object
    // as its tab; without a match the earlier object stays.
    if (activePath !== undefined) activeFile.value = tabs.findTab(activePath) ?? activeFile.value
  }

  // Watches the joined text, so a new array with the same extensions does not trigger a refresh.
  watch(
    () => market.supportedExtensions.join(),
    () => {
      if (workDir.value) void tree.refreshTree()
    },
  )

  // ------------------------------------------------------------------------------ moving, deleting

  /**
   * A file or folder has another path: its node and every tab at or under it follow.
   * @param isCopy the old file is still there, as after "save as"
   */
  function followMove(from: FilePath, to: FilePath, isCopy = false) {
    // Old paths are noted before the rename, since a tab may be the tree's own node, whose path
    // `renameNode` rewrites. Moving "/w/a" to "/w/b" turns "/w/a/x.md" into "/w/b" plus "/x.md"; a
    // tab at "/w/a" itself gets just "/w/b".
    const moved = opendFiles.value
      .filter(tab => isPathWithin(tab.path, from))
      .map(tab => ({tab, oldPath: tab.path, path: toFilePath(to + tab.path.slice(from.length))}))
    if (!isCopy) treeManager.value?.renameNode(from, to)
    for (const {tab, oldPath, path} of moved) tabs.relocateTab(tab, oldPath, path, isCopy)
  }

  /** Moves a file or folder on disk, after the documents there are settled. */
  const moveNode = (from: FilePath, to: FilePath): Promise<FileResult> =>
    documentLifecycle.run("rename", async () => {
      // The disk comes first: if the move fails, tree and tabs keep their paths and the caller
      // gets the failed result.
      const result = await fsApi.move(from, to)
      if (result.success) followMove(from, to)
      return result
    }, [from])

  /** What this window deletes at the moment. */
  let deletedHere: string | undefined
  const isBeingDeleted = (path: string) => deletedHere !== undefined && isPathWithin(path, deletedHere)

  /** The user has given up the deleted documents' text with their files. */
  async function giveUpDocuments(path: string) {
    // Only an explicit `false` excludes a document; one that does not state whether it is writable
    // is included.
    const documents = (await documentsApi.list()).filter(
      document => document.writable !== false && isPathWithin(document.path, path),
    )
    // Each on its own: the view may have closed one already.
    await Promise.allSettled(
      documents.map(({documentId}) => documentsApi.discard(documentId, {skipConfirm: true})),
    )
  }

  async function deleteTreeNode(node: FileNode): Promise<Removal> {
    assertFileNode(node)
    const {path} = node
    deletedHere = path
    // Copies of the lists, taken before anything changes, so that `undo` can put back order, pins
    // and active file exactly.
    const before = {files: [...opendFiles.value], active: activeFile.value, pinned: [...pinnedPaths.value]}
    const undo = () => {
      for (const tab of before.files) if (isPathWithin(tab.path, path)) restorePath(tab.path)
      restorePath(path)
      opendFiles.value = before.files
      activeFile.value = before.active
      pinnedPaths.value = before.pinned
    }
    discardDeletedPath(path)
    try {
      const result = await fsApi.moveToTrash(path)
      // Cancelling is an answer, not an error: it becomes "kept" and is undone quietly, while
      // other failures are thrown and undone in the catch block.
      const isCancelled = hasCode(result, "CANCELLED")
      if (!result.success && !isCancelled) throw errorFrom(result)
      const removal = result.success ? result.data : "kept"
      if (removal === "kept") undo()
      else {
        for (const tab of before.files) if (isPathWithin(tab.path, path)) closeOpenedFile(tab)
        treeManager.value?.deleteNode(path)
        // The files are gone by now, so a failure is only logged. Were it thrown, the catch block
        // would bring back tabs for deleted files.
        await giveUpDocuments(path).catch(error => console.error("Deleted documents stay open", error))
      }
      return removal
    } catch (error) {
      undo()
      throw error
    } finally {
      deletedHere = undefined
    }
  }

  /** Moves a file or folder to the trash and closes its tabs. Without a trash the user decides. */
  const deleteNode = (node: FileNode): Promise<Removal> =>
    documentLifecycle.active
      ? documentLifecycle.run("delete", () => deleteTreeNode(node), [node.path])
      : deleteTreeNode(node)

  // ------------------------------------------------------------------------------ the window's record

  async function saveState(file: JsonStateFile) {
    const kept = opendFiles.value.filter(tab => !tab.createOnSave && !tabs.isTemporary(tab.path))
    const paths = kept.map(tab => tab.path)
    const activePath = activeFile.value?.path
    file.set("workDir", workDir.value ?? null)
    file.set("treeJson", treeManager.value?.expandedToJson() ?? null)
    file.set("openedPaths", paths)
    file.set(
      "keepWorkspacePaths",
      kept.filter(tab => tab.keepWorkspace).map(tab => tab.path),
    )
    file.set(
      "tabPresentations",
      kept.flatMap(tab => (tab.tabPresentation ? [[tab.path, tab.tabPresentation]] : [])),
    )
    // The active tab may be one that is not recorded. With "/w/a.md" and "/w/b.md" kept and an
    // unsaved tab active, "/w/b.md" is recorded; with nothing kept, null.
    file.set("activePath", paths.includes(activePath!) ? activePath : (paths.at(-1) ?? null))
    file.set(
      "pinnedPaths",
      pinnedPaths.value.filter(path => paths.includes(path)),
    )
    return WorkspaceResult.SUCCESS
  }

  async function findFile(path: FilePath): Promise<FileNode | undefined> {
    // The tree's node is preferred, so that tab and tree share it. A path known only to the disk
    // gets a node of its own, and a folder there gives none.
    const node = treeManager.value?.findNode(path)
    if (node) return node
    const isFile = await fsApi.stat(path).then(
      status => status.isFile,
      // What was typed in a file that is gone by now may still be there.
      () => documentsApi.isHeld(path),
    )
    return isFile ? FileNode.file(path) : undefined
  }

  /** Several paths may lead to one file by now. No other machine than those that the user works with is asked. */
  async function findTabs(recorded: WindowContents["tabs"], root: string): Promise<FileNode[]> {
    const places = [root, ...recentOpen.recentDirs, ...recentOpen.recentFiles]
    const wanted = recorded.filter(({path}) => !isOnForeignMachine(path, places))
    const names = await fsApi.identify(wanted.map(({path}) => path))
    // Keeps the first path for each identity: for the names a, b, a the third has `indexOf` 0, not
    // 2, and is dropped. This relies on `identify` answering in the order of `wanted`.
    const found = await Promise.all(
      wanted
        .filter((_, index) => names.indexOf(names[index]!) === index)
        .map(async ({path, keepWorkspace, presentation}) => {
          const node = await findFile(path)
          if (node && keepWorkspace) node.keepWorkspace = true
          if (node && presentation) node.tabPresentation = presentation
          return node
        }),
    )
    return found.filter(node => node !== undefined)
  }

  async function show(contents: WindowContents, manager: FileTreeManager) {
    const {openFolders, activePath} = contents
    if (openFolders) tree.openOnly(manager, new Set(openFolders))
    opendFiles.value = await findTabs(contents.tabs, manager.getRoot().path)
    tabs.temporaryKeys.value.clear()
    const openPaths = opendFiles.value.map(tab => tab.path)
    pinnedPaths.value = contents.pinnedPaths.filter(path => openPaths.includes(path))
    // An empty path means that no file was active. A path whose tab was not found falls back to
    // the last tab, or to null without tabs.
    activeFile.value =
      activePath === "" ? null : (tabs.findTab(activePath) ?? opendFiles.value.at(-1) ?? null)
    selectedPath.value = activeFile.value?.path ?? null
    extensionTabs.restoreDocumentTabs(
      openPaths.map(path => pathKey(path)),
      activeFile.value ? pathKey(activeFile.value.path) : undefined,
    )
  }

  /** Brings back what the window's record holds, in the folder where the record lies. */
  async function loadState(file: JsonStateFile): Promise<WorkspaceResult> {
    const recorded = recordedFolder(file)
    if (!recorded) return WorkspaceResult.NO_WORK_DIR
    // A record inside the current folder does not switch it, even if it names another one.
    if (!workDir.value || !isPathWithin(file.filePath, workDir.value)) {
      const result = await tree.setWorkDir(recorded)
      if (result !== WorkspaceResult.SUCCESS) return result
    }
    // Read only now, because setting the folder may have put another manager in place.
    const manager = treeManager.value
    if (!manager) return WorkspaceResult.FILE_SYSTEM_ERROR
    await show(readWindowContents(file, manager.getRoot().path), manager)
    return WorkspaceResult.SUCCESS
  }

  /** Takes over the tabs of other windows, perhaps of other computers, from their records in the folder. */
  async function takeOver(files: readonly JsonStateFile[]): Promise<WorkspaceResult> {
    const manager = treeManager.value
    const records = files.filter(recordedFolder)
    if (!manager || !records.length) return WorkspaceResult.NO_WORK_DIR
    const root = manager.getRoot().path
    const windows = records.map(file => readWindowContents(file, root))
    // The records are joined first and shown once, since each call of `show` replaces the tabs of
    // the one before.
    await show(joinWindowContents(windows, root), manager)
    return WorkspaceResult.SUCCESS
  }

  /** Shows the note of the folder that was used last, where no record tells what was open. */
  async function showLastFile() {
    const manager = treeManager.value
    const path = recentOpen.recentFiles.find(file => isPathWithin(file, workDir.value ?? ""))
    if (!manager || !path) return
    const activePath = toFilePath(path)
    // Without `openFolders` the tree's expanded folders stay as they are.
    await show({tabs: [{path: activePath, keepWorkspace: false}], pinnedPaths: [], activePath}, manager)
  }

  // Takes three members out of what the store exposes; closing is still offered, as
  // `forceRemoveOpenedFile`.
  const {closeOpenedFile: _, temporaryKeys: __, relocateTab: ___, ...publicTabs} = tabs
  return {
    ...tree,
    ...publicTabs,
    forceRemoveOpenedFile: closeOpenedFile,
    followMove,
    moveNode,
    isBeingDeleted,
    deleteNode,
    saveState,
    loadState,
    takeOver,
    showLastFile,
  }
})
