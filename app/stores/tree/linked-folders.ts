import {onScopeDispose, type Ref, watch} from "vue"
import {errorMessage} from "../../../packages/core"
import {fsApi} from "../../services"
import type {FolderWatch} from "../../services/clients/files"
import {entriesOf, type FileNode} from "./file-node"
import type {FileTreeManager} from "./file-tree-manager"
import {nodesOf} from "./read-file-tree"

/** The open folders behind links, as far as they are in sight. */
function openLinkedFolders(folder: FileNode, found: FileNode[] = []): FileNode[] {
  for (const [index, {isDirectory}] of entriesOf(folder).entries()) {
    const entry = isDirectory ? folder.children[index]! : undefined
    if (!entry?.isOpen) continue
    if (entry.isLinked) found.push(entry)
    openLinkedFolders(entry, found)
  }
  return found
}

/** Reads folders behind links when they open, each without those in it, and follows them while they are in sight. */
export function createLinkedFolders(
  treeManager: Readonly<Ref<FileTreeManager | null>>,
  isSupportedFile: (path: string) => boolean,
) {
  const watches = new Map<string, FolderWatch>()
  /** Folders that are to open as soon as the tree has them. */
  let awaited = new Set<string>()

  async function read(folder: FileNode, manager: FileTreeManager) {
    try {
      if (!watches.has(folder.path)) {
        const folderWatch = fsApi.watchDir(folder.path, {}, {isDeep: false})
        watches.set(folder.path, folderWatch)
        await folderWatch.started.catch(error =>
          console.warn("[fs-watch] could not watch", folder.path, error),
        )
      }
      const entries = nodesOf(folder, await fsApi.readDir(folder.path))
      const nodes = entries.filter(({path, isDirectory}) => isDirectory || isSupportedFile(path))
      for (const node of nodes) if (awaited.delete(node.path)) node.isOpen = true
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
    () => (treeManager.value ? openLinkedFolders(treeManager.value.getRoot()) : []),
    (folders, known = []) => {
      const paths = new Set(folders.map(({path}) => path))
      unwatch(path => paths.has(path))
      for (const folder of folders) if (!known.includes(folder)) void read(folder, treeManager.value!)
    },
  )
  onScopeDispose(() => unwatch(() => false))

  return {
    /** Opens a folder once the folders around it have been read. */
    openLater(folder: string) {
      awaited.add(folder)
    },
    /** Opens these folders, and no others, as they come. */
    openAllLater(folders: ReadonlySet<string>) {
      awaited = new Set(folders)
    },
  }
}
