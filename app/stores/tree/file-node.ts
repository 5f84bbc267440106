import {reactive, toRaw} from "vue"
import {baseName, type FilePath, folderOf} from "../../../packages/core"
import type {TabPresentation} from "../../../packages/plugin-core"

export type {TabPresentation}

export type DraftKind = "file" | "dir"
type DraftMode = "create" | "rename"

/** An entry of the workspace tree; tabs hold such nodes too. */
export class FileNode {
  path: FilePath
  /** The folder's entries are read when it opens: it stands behind a link, or the tree isn't whole yet. */
  isLazy?: boolean
  /** The file opens although it doesn't exist; its first save creates it. */
  createOnSave?: boolean
  /** Opening the file doesn't switch the workspace. */
  keepWorkspace?: boolean
  tabPresentation?: TabPresentation

  constructor(
    path: FilePath,
    public name: string,
    public isDirectory: boolean,
    public isFile: boolean,
    public isSymlink = false,
    /** The folder is expanded. */
    public isOpen = false,
    public children: FileNode[] = [],
    /** 0 for the workspace folder. */
    public depth = 0,
    /** The entry is being named in the tree. */
    public isDraft = false,
    public draftKind: DraftKind | null = null,
    public draftMode: DraftMode | null = null,
    public draftFileExtension: string | null = null,
    /** The path before a rename. */
    public originalPath: FilePath | null = null,
  ) {
    this.path = path
  }

  static file(path: FilePath) {
    return new FileNode(path, baseName(path), false, true)
  }

  static folder(path: FilePath) {
    return new FileNode(path, baseName(path), true, false)
  }

  /** A folder's own name, or the name of the folder that holds the file. */
  getParentDirName(): string {
    return this.isDirectory ? this.name : baseName(folderOf(this.path))
  }
}

export function assertFileNode(value: unknown): asserts value is FileNode {
  if (!(value instanceof FileNode)) throw new Error("Invalid FileNode")
}

/** The entry is no longer being named. */
export function clearDraft(node: FileNode) {
  node.isDraft = false
  node.draftKind = node.draftMode = node.draftFileExtension = node.originalPath = null
}

/** Visits a node and all below it, depth first. */
export function* walkNodes(node: FileNode | null | undefined): Generator<FileNode> {
  if (!node) return
  yield node
  for (const child of node.children) yield* walkNodes(child)
}

/**
 * The entries of a folder as plain objects. Whoever computes with them hears of entries that come and go, not of
 * changes to each of perhaps thousands.
 */
export function entriesOf({children}: FileNode): readonly FileNode[] {
  void children.length
  return toRaw(children)
}

export function collectOpenFolders(
  node: FileNode | null | undefined,
  folders = new Set<FilePath>(),
): Set<FilePath> {
  if (!node?.isDirectory) return folders
  if (node.isOpen) folders.add(node.path)
  for (const [index, {isDirectory}] of entriesOf(node).entries())
    if (isDirectory) collectOpenFolders(node.children[index], folders)
  return folders
}

export function listOpenFolders(node: FileNode | null | undefined, folders: FilePath[] = []): FilePath[] {
  folders.push(...collectOpenFolders(node))
  return folders
}

/** Expands exactly the folders whose paths are in the set. */
export function restoreOpenFolders(node: FileNode | null | undefined, folders: ReadonlySet<string>) {
  if (!node?.isDirectory) return
  // Who observes the tree hears of folders that change; looking at thousands through their observers takes long.
  const folder = toRaw(node)
  const isOpen = folders.has(folder.path)
  if (folder.isOpen !== isOpen) (reactive(folder) as FileNode).isOpen = isOpen
  for (const child of folder.children) restoreOpenFolders(child, folders)
}
