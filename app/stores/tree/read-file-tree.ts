import {
  baseName,
  childPath,
  errorMessage,
  type FilePath,
  hasCode,
  isHiddenPath,
  runJobs,
} from "../../../packages/core"
import {type FilesClient, fsApi} from "../../services"
import {FileNode} from "./file-node"

/** Folders that are read at the same time: the host has others to serve between two answers. */
const MAX_FOLDERS = 50

type FolderEntry = Awaited<ReturnType<FilesClient["readDir"]>>[number]

export type FileTest = (path: string) => boolean

/**
 * The nodes of what a folder holds, without files that the test refuses and what stays out of sight. Links that lead
 * nowhere are left out; those to folders stand closed.
 */
const nodesOf = (folder: FileNode, entries: readonly FolderEntry[], isSupported: FileTest): FileNode[] =>
  entries.flatMap(({name, isFile, isDirectory, isSymbolicLink}) => {
    if (isHiddenPath(`/${name}`) || (isSymbolicLink && !isFile && !isDirectory)) return []
    const path = childPath(folder.path, name)
    if (!isDirectory && !isSupported(path)) return []
    const node = new FileNode(path, name, isDirectory, !isDirectory, false, false, [], folder.depth + 1)
    if (isDirectory && (isSymbolicLink || folder.isLazy)) node.isLazy = true
    return [node]
  })

/** Lists folders; those that are asked for in the same moment travel in one request. */
function createFolderLister(): (path: string) => Promise<FolderEntry[]> {
  let waiting: {path: string; resolve(entries: FolderEntry[]): void; reject(error: unknown): void}[] = []

  async function send() {
    const asked = waiting
    waiting = []
    try {
      const listings = await fsApi.readDirs(asked.map(({path}) => path))
      for (const [index, {resolve, reject}] of asked.entries()) {
        const listing = listings[index]!
        if (listing instanceof Error) reject(listing)
        else resolve(listing)
      }
    } catch (error) {
      for (const {reject} of asked) reject(error)
    }
  }

  return path =>
    new Promise((resolve, reject) => {
      if (!waiting.length) queueMicrotask(send)
      waiting.push({path, resolve, reject})
    })
}

const folderNode = (path: FilePath, depth = 0) =>
  new FileNode(path, baseName(path) || path, true, false, false, depth === 0, [], depth)

/** Reads what is in a folder, without what is in the folders among that. */
export const readFolder = async (folder: FileNode, isSupported: FileTest): Promise<FileNode[]> =>
  nodesOf(folder, await fsApi.readDir(folder.path), isSupported)

/** Reads the top of a tree. Its folders are read when they open. */
export async function readTopOfTree(path: FilePath, isSupported: FileTest): Promise<FileNode> {
  const root = folderNode(path)
  root.isLazy = true
  root.children = await readFolder(root, isSupported)
  return root
}

/**
 * Reads a folder with all below it, but nothing behind links: they may lead in circles, from each folder to every other
 * one, or out to the whole disk. Entries that can't be read are left out; only the folder itself must be readable.
 */
export async function readFileTree(
  path: FilePath,
  depth = 0,
  isSupported: FileTest = () => true,
): Promise<FileNode> {
  if (!(await fsApi.stat(path)).isDirectory) {
    const file = FileNode.file(path)
    file.depth = depth
    return file
  }

  const listFolder = createFolderLister()
  const jobs: (() => Promise<void>)[] = []

  const fillFolder = async (folder: FileNode) => {
    for (const node of nodesOf(folder, await listFolder(folder.path), isSupported))
      if (node.isFile || node.isLazy) folder.children.push(node)
      else jobs.push(() => addFolder(folder, node))
  }

  const addFolder = async (parent: FileNode, folder: FileNode) => {
    try {
      await fillFolder(folder)
      parent.children.push(folder)
    } catch (error) {
      if (!hasCode(error, "ENOENT"))
        console.warn("[file tree] left out what cannot be read:", errorMessage(error))
    }
  }

  const rootNode = folderNode(path, depth)
  await fillFolder(rootNode)
  await runJobs(jobs, MAX_FOLDERS)
  return rootNode
}
