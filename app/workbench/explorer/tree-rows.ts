import type {TreeRow} from "../../elements/tree/tree-row"
import type {FileNode} from "../../stores"

interface FileRow extends TreeRow {
  node: FileNode
}

const isVisible = (node: FileNode) => !node.name.startsWith(".") || node.isDraft

/** The rows that the tree shows: entries of open folders, without those whose name begins with a dot. */
export function treeRows(root: FileNode): FileRow[] {
  const rows: FileRow[] = []
  const add = (nodes: FileNode[], level: number) => {
    for (const node of nodes) {
      if (!isVisible(node)) continue
      rows.push({key: node.path, level, isOpen: node.isDirectory ? node.isOpen : undefined, node})
      if (node.isDirectory && node.isOpen) add(node.children, level + 1)
    }
  }
  add(root.children, 0)
  return rows
}

function* foldersBelow(node: FileNode): Generator<FileNode> {
  for (const child of node.children) {
    if (!child.isDirectory || child.isDraft) continue
    yield child
    yield* foldersBelow(child)
  }
}

/** Opens every folder when none is open, else closes them all; answers whether they are open now. */
export function toggleAllFolders(root: FileNode): boolean {
  const folders = [...foldersBelow(root)]
  const open = !folders.some(folder => folder.isOpen)
  for (const folder of folders) folder.isOpen = open
  return open
}
