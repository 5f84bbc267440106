import {onScopeDispose, type Ref, watch} from "vue"
import {errorMessage, type FilePath} from "../../../packages/core"
import {fsApi} from "../../services"
import type {FolderWatch} from "../../services/clients/files"
import {collectOpenFolders, entriesOf, type FileNode, restoreOpenFolders} from "./file-node"
import type {FileTreeManager} from "./file-tree-manager"
import {type FileTest, readFolder} from "./read-file-tree"

/** The open folders of this kind, as far as they are in sight. */
function openLazyFolders(folder: FileNode, found: FileNode[] = []): FileNode[] {
  for (const [index, {isDirectory}] of entriesOf(folder).entries()) {
    const entry = isDirectory ? folder.children[index]! : undefined
    if (!entry?.isOpen) continue
    if (entry.isLazy) found.push(entry)
    openLazyFolders(entry, found)
  }
  return found
}

/** Reads lazy folders when they open, each without those in it, and follows them while they are in sight. */
export function createLazyFolders(
  treeManager: Readonly<Ref<FileTreeManager | null>>,
  isSupportedFile: FileTest,
) {
  const watches = new Map<string, FolderWatch>()
  /** Folders that are to open as soon as the tree has them. */
  let awaited = new Set<FilePath>()

  /** Opens a folder that has been waited for. */
  function arrive(node: FileNode) {
    if (awaited.delete(node.path)) node.isOpen = true
  }

  async function read(folder: FileNode, manager: FileTreeManager) {
    try {
      if (!watches.has(folder.path)) {
        const folderWatch = fsApi.watchDir(folder.path, {}, {isDeep: false})
        watches.set(folder.path, folderWatch)
        await folderWatch.started.catch(error =>
          console.warn("[fs-watch] could not watch", folder.path, error),
        )
      }
      const nodes = await readFolder(folder, isSupportedFile)
      nodes.forEach(arrive)
      manager.updateEntries(folder, nodes)
    } catch (error) {
      console.warn("[file tree] could not read", folder.path, errorMessage(error))
    }
  }

  function unwatch(isNeeded: (path: string) => boolean) {
    for (const [path, stop] of watches) {
      if (isNeeded(path)) continue
      watches.delete(path)
      stop().catch(error => console.warn("[fs-watch] could not end the watch", error))
    }
  }

  watch(
    () => (treeManager.value ? openLazyFolders(treeManager.value.getRoot()) : []),
    (folders, known = []) => {
      const paths = new Set<string>(folders.map(({path}) => path))
      unwatch(path => paths.has(path))
      for (const folder of folders) if (!known.includes(folder)) void read(folder, treeManager.value!)
    },
  )
  onScopeDispose(() => unwatch(() => false))

  return {
    arrive,
    /** Opens a folder once the tree has it. */
    openLater(folder: FilePath) {
      awaited.add(folder)
    },
    /** The open folders of the present tree, with those that are still to come. */
    openFolders: () => new Set([...collectOpenFolders(treeManager.value?.getRoot()), ...awaited]),
    /** Opens exactly these folders of a tree: some at once, others as they come. */
    openOnly(manager: FileTreeManager, folders: ReadonlySet<FilePath>) {
      restoreOpenFolders(manager.getRoot(), folders)
      awaited = new Set([...folders].filter(path => !manager.findNode(path)))
    },
  }
}
