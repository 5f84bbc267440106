import {isReactive, reactive, toRaw} from "vue"
import {baseName, childPath, type FilePath, parentFolder, toFilePath} from "../../../packages/core"
import {clearDraft, type DraftKind, FileNode} from "./file-node"

/** The stored form of a node. */
interface PlainNode {
  path: string
  name: string
  isDirectory: boolean
  isFile?: boolean
  isOpen?: boolean
  isDraft?: boolean
  draftKind?: FileNode["draftKind"]
  draftMode?: FileNode["draftMode"]
  draftFileExtension?: string | null
  originalPath?: FilePath | null
  depth?: number
  children?: PlainNode[]
}

interface DraftOptions {
  kind: DraftKind
  defaultName?: string
  fileExtension?: string | null
}

/** As the system sorts: the browser itself would sort Chinese names by their codes. */
const collator = new Intl.Collator(globalThis.navigator?.language, {numeric: true, sensitivity: "base"})

const isFolderLike = (node: FileNode) => (node.isDraft ? node.draftKind === "dir" : node.isDirectory)

/** Folders first, then by name: numbers by value, without regard to case and accents. */
const compareNodes = (a: FileNode, b: FileNode) =>
  Number(isFolderLike(b)) - Number(isFolderLike(a)) || collator.compare(a.name, b.name)

/** Puts a node at its place among sorted ones. */
function insertSorted(nodes: FileNode[], node: FileNode) {
  const index = nodes.findIndex(other => compareNodes(other, node) > 0)
  nodes.splice(index < 0 ? nodes.length : index, 0, node)
}

const plainNode = (node: FileNode, children: PlainNode[]): PlainNode => ({
  path: node.path,
  name: node.name,
  isDirectory: node.isDirectory,
  isFile: node.isFile,
  isOpen: node.isOpen,
  isDraft: node.isDraft,
  draftKind: node.draftKind,
  draftMode: node.draftMode,
  draftFileExtension: node.draftFileExtension,
  originalPath: node.originalPath,
  depth: node.depth,
  children,
})

/** A new entry that is being named; nothing on disk stands for it. */
const isPlaceholder = (node: FileNode) => node.isDraft && node.draftMode !== "rename"

const isAtOrBelow = (path: FilePath, folder: string) =>
  path === folder || path.startsWith(folder.endsWith("/") ? folder : `${folder}/`)

/** The entry of a folder that is a path or holds it. */
function entryTowards({path: folder, children}: FileNode, path: FilePath): FileNode | undefined {
  if (!isAtOrBelow(path, folder)) return undefined
  const end = path.indexOf("/", folder.endsWith("/") ? folder.length : folder.length + 1)
  const next = end < 0 ? path : path.slice(0, end)
  // The path of a draft has one part more.
  return children.find(child => child.path === next || child.path === path)
}

function groupBy<Item, Key>(items: Iterable<Item>, keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

/** Whether a path or a folder around it is among the paths. */
function isWithinAny(path: FilePath, paths: ReadonlySet<string>): boolean {
  const folder = parentFolder(path)
  return paths.has(path) || (folder.length < path.length && isWithinAny(folder, paths))
}

function setDepth(node: FileNode, depth: number) {
  node.depth = depth
  for (const child of node.children) setDepth(child, depth + 1)
}

/** The tree of a workspace folder, always sorted. */
export class FileTreeManager {
  constructor(public root: FileNode) {
    this.sortDeep(root)
  }

  getRoot(): FileNode {
    return this.root
  }

  compareNodes(a: FileNode, b: FileNode): number {
    return compareNodes(a, b)
  }

  sortChildrenOf(node: FileNode) {
    const children = toRaw(toRaw(node).children)
    if (children.length > 1) node.children = children.toSorted(compareNodes)
  }

  sortDeep(node: FileNode) {
    this.sortChildrenOf(node)
    for (const child of node.children) if (child.children.length) this.sortDeep(child)
  }

  // ------------------------------------------------------------------------------ finding

  findNodeAndParent(path: FilePath): {node: FileNode | null; parent: FileNode | null} {
    let parent: FileNode | null = null
    // Looking at thousands of entries through their observers would take long.
    let node: FileNode | undefined = toRaw(toRaw(this).root)
    while (node && node.path !== path) {
      parent = node
      node = entryTowards(node, path)
    }
    const found = (raw: FileNode | null) => (raw && isReactive(this) ? (reactive(raw) as FileNode) : raw)
    return node ? {node: found(node), parent: found(parent)} : {node: null, parent: null}
  }

  findNode(path: FilePath): FileNode | null {
    return this.findNodeAndParent(path).node
  }

  /** Whether a path lies where the tree holds only what was opened. */
  isLazy(path: FilePath): boolean {
    let node = toRaw(toRaw(this).root)
    for (let next = entryTowards(node, path); next; next = entryTowards(node, path)) node = next
    return node.isLazy === true
  }

  private findFolder(path: FilePath): FileNode | null {
    const node = this.findNode(path)
    return node?.isDirectory ? node : null
  }

  // ------------------------------------------------------------------------------ changing

  deleteNode(path: FilePath): boolean {
    const {node, parent} = this.findNodeAndParent(path)
    if (!node || !parent) return false
    parent.children.splice(parent.children.indexOf(node), 1)
    return true
  }

  /** Moves or renames a node. False when it or the target folder is missing, or the target lies inside it. */
  relocateNode(from: FilePath, to: FilePath): boolean {
    const {node, parent} = this.findNodeAndParent(from)
    const folder = this.findFolder(parentFolder(to))
    if (!node || !parent || !folder || isAtOrBelow(folder.path, node.path)) return false
    const isMoved = folder.path !== parent.path
    parent.children.splice(parent.children.indexOf(node), 1)
    // The folder watch may have told of the target already.
    if (this.findNode(to)) this.deleteNode(to)
    node.name = baseName(to)
    clearDraft(node)
    this.updateNodePath(node, to)
    insertSorted(folder.children, node)
    if (isMoved) folder.isOpen = true
    return true
  }

  renameNode(from: FilePath, to: FilePath): boolean {
    return this.relocateNode(from, to)
  }

  moveNode(from: FilePath, folder: FilePath): boolean {
    const node = this.findNode(from)
    return node !== null && this.relocateNode(from, childPath(folder, node.name))
  }

  updateNodePath(node: FileNode, path: FilePath) {
    node.path = path
    for (const child of node.children) this.updateNodePath(child, childPath(node.path, child.name))
  }

  /** Adds a file and opens its folder. False when the folder is missing or the name taken. */
  addFile(path: FilePath): boolean {
    return this.addAndReveal(FileNode.file(path))
  }

  addDirectory(path: FilePath): boolean {
    return this.addAndReveal(FileNode.folder(path))
  }

  private addAndReveal(node: FileNode): boolean {
    const folder = this.findFolder(parentFolder(node.path))
    if (!folder || !this.addNodes([node]).added.length) return false
    folder.isOpen = true
    return true
  }

  /**
   * Adds nodes, with all below them, to their folders, which stay closed if they are. A name that is taken
   * keeps its node; only a draft makes way.
   * @returns the nodes that were added, and those without a folder
   */
  addNodes(nodes: readonly FileNode[]): {added: FileNode[]; homeless: FileNode[]} {
    const added: FileNode[] = []
    const homeless: FileNode[] = []
    for (const [path, siblings] of groupBy(nodes, node => parentFolder(node.path))) {
      const folder = this.findFolder(path)
      if (!folder) {
        homeless.push(...siblings)
        continue
      }
      const children = toRaw(toRaw(folder).children)
      const taken = new Set(children.filter(child => !isPlaceholder(child)).map(child => child.name))
      const fresh = siblings.filter(({name}) => !taken.has(name) && taken.add(name))
      if (!fresh.length) continue
      for (const node of fresh) {
        setDepth(node, folder.depth + 1)
        if (folder.isLazy && node.isDirectory) node.isLazy = true
        this.sortDeep(node)
      }
      const names = new Set(fresh.map(node => node.name))
      const kept = children.filter(child => !(isPlaceholder(child) && names.has(child.name)))
      // Two sorted rows are merged in one go.
      folder.children = [...kept, ...fresh.sort(compareNodes)].sort(compareNodes)
      added.push(...fresh)
    }
    return {added, homeless}
  }

  /** Takes what a folder holds now. Entries that are still there keep their nodes. */
  updateEntries(folder: FileNode, entries: readonly FileNode[]) {
    const kinds = new Map(entries.map(({name, isDirectory}) => [name, isDirectory]))
    const gone = folder.children.filter(
      child => !child.isDraft && kinds.get(child.name) !== child.isDirectory,
    )
    this.removePaths(new Set(gone.map(({path}) => path)))
    this.addNodes(entries)
  }

  /** Removes nodes by their paths. */
  removePaths(paths: ReadonlySet<FilePath>) {
    for (const [path, removed] of groupBy(paths, gone => parentFolder(gone))) {
      const folder = isWithinAny(path, paths) ? null : this.findFolder(path)
      const gone = new Set(removed)
      const children = folder && toRaw(toRaw(folder).children)
      if (children?.some(child => gone.has(child.path)))
        folder!.children = children.filter(child => !gone.has(child.path))
    }
  }

  // ------------------------------------------------------------------------------ drafts

  createDraftNode(folder: FilePath, kind: DraftKind): FileNode | null {
    return this.createDraftNodeWithOptions(folder, {kind})
  }

  /** Adds an entry that is being named. A tree holds one draft at most. */
  createDraftNodeWithOptions(
    folder: FilePath,
    {kind, defaultName = "", fileExtension = null}: DraftOptions,
  ): FileNode | null {
    this.clearDraftNode()
    const parent = this.findFolder(folder)
    if (!parent) return null
    const path = childPath(childPath(parent.path, "__draft__"), String(Date.now()))
    const draft = new FileNode(path, defaultName, kind === "dir", kind === "file")
    draft.depth = parent.depth + 1
    draft.isDraft = true
    draft.draftKind = kind
    draft.draftMode = "create"
    draft.draftFileExtension = fileExtension
    parent.children.unshift(draft)
    parent.isOpen = true
    this.sortChildrenOf(parent)
    return this.findNode(path)
  }

  findDraftNode(): FileNode | null {
    const find = (node: FileNode): FileNode | undefined => {
      if (node.isDraft) return node
      for (const child of node.children) {
        const draft = find(child)
        if (draft) return draft
      }
    }
    return find(this.root) ?? null
  }

  /** Removes the draft; an entry under rename is an ordinary one again. */
  clearDraftNode(): boolean {
    const draft = this.findDraftNode()
    if (draft?.draftMode !== "rename") return draft !== null && this.deleteNode(draft.path)
    clearDraft(draft)
    return true
  }

  updateDraftName(path: FilePath, name: string): boolean {
    const node = this.findNode(path)
    if (!node?.isDraft) return false
    node.name = name
    return true
  }

  markNodeAsRenameDraft(path: FilePath): FileNode | null {
    this.clearDraftNode()
    const node = this.findNode(path)
    if (!node) return null
    node.isDraft = true
    node.draftKind = node.isDirectory ? "dir" : "file"
    node.draftMode = "rename"
    node.originalPath = node.path
    return node
  }

  /** Goes on with what is being named in an earlier tree of the folder. */
  takeDraft(earlier: FileTreeManager) {
    const draft = toRaw(earlier).findDraftNode()
    if (!draft) return
    const {name, path, draftMode, draftKind, draftFileExtension, originalPath} = draft
    if (draftMode === "rename") {
      const node = this.findNode(path)
      if (node)
        Object.assign(node, {isDraft: true, name, draftMode, draftKind, draftFileExtension, originalPath})
      return
    }
    const {parent} = toRaw(earlier).findNodeAndParent(path)
    const folder = parent && this.findFolder(parent.path)
    if (!folder) return
    folder.children.push(draft)
    folder.isOpen = true
    this.sortChildrenOf(folder)
  }

  // ------------------------------------------------------------------------------ stored form

  toPlainNode(node: FileNode): PlainNode {
    return plainNode(
      node,
      node.children.map(child => this.toPlainNode(child)),
    )
  }

  toJson(pretty = true): string {
    return JSON.stringify(this.toPlainNode(this.root), null, pretty ? 2 : undefined)
  }

  /** The stored form of the expanded folders, with just those around them. */
  expandedToJson(): string {
    const expanded = (node: FileNode): PlainNode[] => {
      const folders = node.children.filter(child => child.isDirectory).flatMap(expanded)
      return node.isOpen || folders.length ? [plainNode(node, folders)] : []
    }
    const root = toRaw(this.root)
    return JSON.stringify(expanded(root)[0] ?? plainNode(root, []), null, 2)
  }

  static reviveNode(plain: PlainNode, parentDepth = -1): FileNode {
    const isDirectory = Boolean(plain.isDirectory)
    const depth = typeof plain.depth === "number" ? plain.depth : parentDepth + 1
    return new FileNode(
      toFilePath(plain.path),
      plain.name,
      isDirectory,
      plain.isFile ?? !isDirectory,
      false,
      plain.isOpen ?? false,
      isDirectory ? (plain.children ?? []).map(child => FileTreeManager.reviveNode(child, depth)) : [],
      depth,
      plain.isDraft ?? false,
      plain.draftKind ?? null,
      plain.draftMode ?? null,
      plain.draftFileExtension ?? null,
      plain.originalPath ?? null,
    )
  }

  static fromJson(text: string): FileTreeManager {
    return new FileTreeManager(FileTreeManager.reviveNode(JSON.parse(text)))
  }
}
