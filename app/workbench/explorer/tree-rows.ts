import {reactive} from "vue"
import type {TreeRow} from "../../elements/tree/tree-row"
import {entriesOf, type FileNode} from "../../stores"

/** A row looks at its entry only when it is drawn: there may be thousands. */
class FileRow implements TreeRow {
  constructor(
    readonly key: string,
    readonly level: number,
    private readonly entry: FileNode,
    readonly isOpen?: boolean,
  ) {}

  get node(): FileNode {
    return reactive(this.entry) as FileNode
  }
}

const isVisible = (node: FileNode) => !node.name.startsWith(".") || node.isDraft

/** The rows that the tree shows: entries of open folders, without those whose name begins with a dot. */
export function treeRows(root: FileNode): FileRow[] {
  const rows: FileRow[] = []
  const add = (folder: FileNode, level: number) => {
    for (const entry of entriesOf(folder)) {
      if (!isVisible(entry)) continue
      const row = new FileRow(entry.path, level, entry, entry.isDirectory ? isOpen(entry) : undefined)
      rows.push(row)
      if (row.isOpen) add(row.node, level + 1)
    }
  }
  add(root, 0)
  return rows
}

const isOpen = (folder: FileNode) => (reactive(folder) as FileNode).isOpen

function* foldersBelow(node: FileNode): Generator<FileNode> {
  for (const child of node.children) {
    if (!child.isDirectory || child.isDraft) continue
    yield child
    yield* foldersBelow(child)
  }
}

/**
 * Opens every folder when none is open, else closes them all; answers whether they are open now. Links to folders stay
 * closed: what is behind them would stand in the tree again and again.
 */
export function toggleAllFolders(root: FileNode): boolean {
  const folders = [...foldersBelow(root)]
  const open = !folders.some(folder => folder.isOpen)
  for (const folder of folders) folder.isOpen = open && !folder.isLazy
  return open
}
