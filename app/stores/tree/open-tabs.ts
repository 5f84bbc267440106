import {computed, type Ref, ref, watch} from "vue"
import {baseName, type FilePath, isAtOrBelow, parentFolder, pathKey} from "../../../packages/core"
import {forgetPluginOutline} from "../../../packages/plugin-core"
import {documentLifecycle, fsApi} from "../../services"
import {useRecentOpenStore} from "../state/recent-open"
import {useExtensionTabsStore} from "../workspace/extension-tabs"
import {assertFileNode, FileNode} from "./file-node"

/** "drop": the file was dropped onto the window. */
type ActivationSource = "tab" | "drop"

/** The keys of a path and of every folder around it. */
function keysUpwards(path: string): string[] {
  const key = pathKey(path)
  const folder = pathKey(parentFolder(key))
  return folder.length < key.length ? [key, ...keysUpwards(folder)] : [key]
}

/** The files that a window has open, their order, and which of them are pinned, temporary or gone. */
export function createOpenTabs(revealPathInTree: (path: FilePath) => void) {
  const extensionTabs = useExtensionTabsStore()
  const recentOpen = useRecentOpenStore()
  const opendFiles = ref<FileNode[]>([]) as Ref<FileNode[]>
  const activeFile = ref<FileNode | null>(null) as Ref<FileNode | null>
  const selectedPath = ref<FilePath | null>(null)
  /** Raised by every activation of a tab. */
  const activationRevision = ref(0)
  const activationSource = ref<ActivationSource>("tab")
  const pinnedPaths = ref<FilePath[]>([])
  /** Tabs opened by a drop; they are forgotten when the window closes. */
  const temporaryKeys = ref(new Set<string>())
  const deletedKeys = ref(new Set<string>())

  const findTab = (path: string) => {
    const key = pathKey(path)
    return opendFiles.value.find(tab => pathKey(tab.path) === key)
  }
  const isActive = (path: string) =>
    activeFile.value !== null && pathKey(activeFile.value.path) === pathKey(path)

  // ------------------------------------------------------------------------------ opening

  /** The tab of a file, whatever path leads to it: two editors of one file would undo each other's work. */
  async function findTabOfFile(path: string) {
    const tabs = opendFiles.value
    const named = findTab(path)
    if (named || !tabs.length) return named
    const [file, ...files] = await fsApi.identify([path, ...tabs.map(tab => tab.path)])
    return tabs[files.indexOf(file!)]
  }

  async function showFile(node: FileNode, source: ActivationSource, signal?: AbortSignal) {
    const open = await findTabOfFile(node.path)
    if (!signal?.aborted) activateOpenedFile(node, source, open)
  }

  /** @param open the file's tab, if there is one */
  function activateOpenedFile(node: FileNode, source: ActivationSource, open: FileNode | undefined) {
    const {path} = open ?? node
    revealPathInTree(path)
    selectedPath.value = path
    activationSource.value = source
    activationRevision.value++
    extensionTabs.showDocument(pathKey(path))
    recentOpen.setCurrentFile(path)

    if (open) {
      if (node.keepWorkspace) open.keepWorkspace = true
      if (node.tabPresentation) open.tabPresentation = node.tabPresentation
      activeFile.value = open
      return
    }
    if (source === "drop") temporaryKeys.value.add(pathKey(node.path))
    const index = activeFile.value ? opendFiles.value.indexOf(activeFile.value) : -1
    opendFiles.value.splice(index < 0 ? opendFiles.value.length : index + 1, 0, node)
    activeFile.value = findTab(node.path)!
  }

  /**
   * Shows a file; the document shown before hands over its edits first.
   * @param signal aborted when it needn't be shown any more
   */
  async function updateActiveFile(node: FileNode, source: ActivationSource = "tab", signal?: AbortSignal) {
    assertFileNode(node)
    const {active, busy} = documentLifecycle
    // While others wait, this one does too: the last one asked for stays in front.
    if (!active || (isActive(node.path) && !busy)) return showFile(node, source, signal)
    try {
      await documentLifecycle.run("detach", () => showFile(node, source, signal))
    } catch (error) {
      console.warn("Document switch cancelled", error)
    }
  }

  async function updateOpenedFiles(node: FileNode, source: ActivationSource = "tab") {
    assertFileNode(node)
    recentOpen.setCurrentFile(node.path)
    await updateActiveFile(node, source)
  }

  /** Shows an open document while it is being closed, when the others are prepared already. */
  function activateDocumentForClose(path: string) {
    const tab = findTab(path)
    if (tab) activateOpenedFile(tab, "tab", tab)
  }

  // ------------------------------------------------------------------------------ closing

  function closeOpenedFile(node: FileNode) {
    assertFileNode(node)
    const tab = findTab(node.path)
    if (!tab) return
    const key = pathKey(tab.path)
    const index = opendFiles.value.indexOf(tab)
    const wasActive = isActive(tab.path)
    opendFiles.value.splice(index, 1)
    temporaryKeys.value.delete(key)
    const latest = extensionTabs.closeDocumentTab(key, wasActive && extensionTabs.activeId === null)
    if (wasActive) {
      activationSource.value = "tab"
      const next = latest === undefined ? undefined : findTab(latest)
      activeFile.value = next ?? opendFiles.value[index] ?? opendFiles.value.at(-1) ?? null
    }
    pinnedPaths.value = pinnedPaths.value.filter(path => path !== tab.path)
  }

  async function closeAfterPreparation(paths: string[], close: () => void): Promise<boolean> {
    try {
      if (documentLifecycle.active && paths.length) await documentLifecycle.run("close", close, paths)
      else close()
      return true
    } catch (error) {
      console.warn("Tab close cancelled", error)
      return false
    }
  }

  const removeOpenedFiles = (node: FileNode) =>
    closeAfterPreparation([node.path], () => closeOpenedFile(node))

  /**
   * Closes all tabs that satisfy the predicate.
   * @param withoutPrompt paths whose documents need no preparation
   * @returns false when the user cancelled
   */
  function removeOpenedFilesByPredicate(
    predicate: (node: FileNode) => boolean,
    withoutPrompt: ReadonlySet<string> = new Set(),
  ): Promise<boolean> {
    const closing = opendFiles.value.filter(predicate)
    const prepared = closing.filter(tab => withoutPrompt.has(tab.path))
    const others = closing.filter(tab => !withoutPrompt.has(tab.path))
    return closeAfterPreparation(
      others.map(tab => tab.path),
      () => {
        for (const tab of [...prepared, ...others]) closeOpenedFile(tab)
      },
    )
  }

  // ------------------------------------------------------------------------------ marks

  const isPinned = (path: string) => pinnedPaths.value.some(pinned => pinned === path)
  function togglePinned(path: FilePath) {
    pinnedPaths.value = isPinned(path)
      ? pinnedPaths.value.filter(pinned => pinned !== path)
      : [...pinnedPaths.value, path]
  }

  const isTemporary = (path: string) => temporaryKeys.value.has(pathKey(path))
  /** @param isCopy the tab's node stands for a file that keeps its place: the tab gets a node of its own */
  function relocateTab(tab: FileNode, from: FilePath, to: FilePath, isCopy: boolean) {
    const [oldKey, newKey] = [pathKey(from), pathKey(to)]
    if (temporaryKeys.value.delete(oldKey)) temporaryKeys.value.add(newKey)
    extensionTabs.renameDocumentTab(oldKey, newKey)
    pinnedPaths.value = pinnedPaths.value.map(path => (path === from ? to : path))
    if (selectedPath.value === from) selectedPath.value = to
    if (!isCopy) {
      tab.path = to
      tab.name = baseName(to)
      return
    }
    const isShown = activeFile.value === tab
    opendFiles.value.splice(opendFiles.value.indexOf(tab), 1, FileNode.file(to))
    if (isShown) activeFile.value = findTab(to)!
  }

  const tabKeys = computed(() => opendFiles.value.map(tab => pathKey(tab.path)))
  watch(tabKeys, (open, before) => {
    const kept = new Set(open)
    for (const key of before) if (!kept.has(key)) forgetPluginOutline(key)
  })
  const isPathDeleted = (path: string) => keysUpwards(path).some(key => deletedKeys.value.has(key))
  function discardDeletedPath(path: string) {
    const key = pathKey(path)
    deletedKeys.value.add(key)
    for (const tabKey of tabKeys.value) if (isAtOrBelow(tabKey, key)) deletedKeys.value.add(tabKey)
  }
  /** What is there again has the folders above it again, too. */
  function restorePath(path: string) {
    if (deletedKeys.value.size) for (const key of keysUpwards(path)) deletedKeys.value.delete(key)
  }

  return {
    opendFiles,
    activeFile,
    selectedPath,
    activationRevision,
    activationSource,
    pinnedPaths,
    temporaryKeys,
    findTab,
    updateOpenedFiles,
    updateActiveFile,
    activateDocumentForClose,
    closeOpenedFile,
    removeOpenedFiles,
    removeOpenedFilesByPredicate,
    isPinned,
    togglePinned,
    isTemporary,
    relocateTab,
    isPathDeleted,
    discardDeletedPath,
    restorePath,
  }
}
