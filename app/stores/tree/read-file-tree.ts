import {
  baseName,
  childPath,
  errorMessage,
  hasCode,
  isHiddenPath,
  runJobs,
  toForwardSlashes,
} from "../../../packages/core"
import {type FilesClient, fsApi} from "../../services"
import {FileNode} from "./file-node"

/** Folders that are read at the same time: the host has others to serve between two answers. */
const MAX_FOLDERS = 50

type FolderEntry = Awaited<ReturnType<FilesClient["readDir"]>>[number]

/**
 * The nodes of what a folder holds, without what stays out of sight. Links that lead nowhere are left out; those to
 * folders stand closed.
 */
export const nodesOf = (folder: FileNode, entries: readonly FolderEntry[]): FileNode[] =>
  entries.flatMap(({name, isFile, isDirectory, isSymbolicLink}) => {
    if (isHiddenPath(`/${name}`) || (isSymbolicLink && !isFile && !isDirectory)) return []
    const path = childPath(folder.path, name)
    const node = new FileNode(path, name, isDirectory, !isDirectory, false, false, [], folder.depth + 1)
    if (isDirectory && (isSymbolicLink || folder.isLinked)) node.isLinked = true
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

/**
 * Reads a folder with all below it, but nothing behind links: they may lead in circles, from each folder to every other
 * one, or out to the whole disk. Entries that can't be read are left out; only the folder itself must be readable.
 */
export async function readFileTree(path: string, depth = 0): Promise<FileNode> {
  const root = toForwardSlashes(path).replace(/(?<=[^/:])\/+$/, "")
  if (!(await fsApi.stat(root)).isDirectory) {
    const file = FileNode.file(root)
    file.depth = depth
    return file
  }

  const listFolder = createFolderLister()
  const jobs: (() => Promise<void>)[] = []

  const readFolder = async (folder: FileNode) => {
    for (const node of nodesOf(folder, await listFolder(folder.path)))
      if (node.isFile || node.isLinked) folder.children.push(node)
      else jobs.push(() => addFolder(folder, node))
  }

  const addFolder = async (parent: FileNode, folder: FileNode) => {
    try {
      await readFolder(folder)
      parent.children.push(folder)
    } catch (error) {
      if (!hasCode(error, "ENOENT"))
        console.warn("[file tree] left out what cannot be read:", errorMessage(error))
    }
  }

  const rootNode = new FileNode(root, baseName(root) || root, true, false, false, depth === 0, [], depth)
  await readFolder(rootNode)
  await runJobs(jobs, MAX_FOLDERS)
  return rootNode
}
