import {
  baseName,
  childPath,
  errorMessage,
  hasCode,
  isHiddenPath,
  toForwardSlashes,
} from "../../../packages/core"
import {type FilesClient, fsApi} from "../../services"
import {FileNode} from "./file-node"

/** Folders that are read at the same time. */
const MAX_FOLDERS = 200

type FolderEntry = Awaited<ReturnType<FilesClient["readDir"]>>[number]

/** A folder on the way down, with its identity on disk once a link asks for it. */
interface Ancestor {
  path: string
  parent?: Ancestor
  identity?: Promise<string>
}

const identityOf = ({dev, ino}: {dev: number; ino: number}) => `${dev}:${ino}`

async function isAncestor(identity: string, ancestor: Ancestor | undefined): Promise<boolean> {
  for (let folder = ancestor; folder; folder = folder.parent) {
    folder.identity ??= fsApi.stat(folder.path).then(identityOf)
    if ((await folder.identity) === identity) return true
  }
  return false
}

/** Runs jobs, and those that they add to the list, a few at a time. The jobs never reject. */
function runJobs(jobs: (() => Promise<void>)[], limit: number): Promise<void> {
  return new Promise(resolve => {
    let running = 0
    const startNext = () => {
      while (running < limit && jobs.length) {
        running++
        void jobs.pop()!().then(() => {
          running--
          startNext()
        })
      }
      if (!running) resolve()
    }
    startNext()
  })
}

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
 * Reads a folder with all below it. Entries that can't be read are left out; only the
 * folder itself must be readable.
 */
export async function readFileTree(path: string, depth = 0): Promise<FileNode> {
  const root = toForwardSlashes(path).replace(/(?<=[^/:])\/+$/, "")
  const name = baseName(root) || root
  if (!(await fsApi.stat(root)).isDirectory) {
    const file = FileNode.file(root)
    file.depth = depth
    return file
  }

  const listFolder = createFolderLister()
  const jobs: (() => Promise<void>)[] = []
  const addJob = (job: () => Promise<void>) =>
    jobs.push(() =>
      job().catch(error => {
        if (!hasCode(error, "ENOENT"))
          console.warn("[file tree] left out what cannot be read:", errorMessage(error))
      }),
    )

  const readFolder = async (node: FileNode, parent?: Ancestor) => {
    const folder: Ancestor = {path: node.path, parent}
    const entries = await listFolder(node.path)
    for (const entry of entries) {
      const entryPath = childPath(node.path, entry.name)
      if (isHiddenPath(`/${entry.name}`)) continue
      if (entry.isSymbolicLink) addJob(() => followLink(node, entryPath, folder))
      else addEntry(node, entryPath, entry, folder)
    }
  }

  const addEntry = (
    parent: FileNode,
    entryPath: string,
    {name, isDirectory}: Pick<FolderEntry, "name" | "isDirectory">,
    folder: Ancestor,
  ) => {
    const node = new FileNode(entryPath, name, isDirectory, !isDirectory, false, false, [], parent.depth + 1)
    if (!isDirectory) {
      parent.children.push(node)
      return
    }
    addJob(async () => {
      await readFolder(node, folder)
      parent.children.push(node)
    })
  }

  const followLink = async (parent: FileNode, linkPath: string, folder: Ancestor) => {
    const target = await fsApi.stat(linkPath)
    if (target.isDirectory && (await isAncestor(identityOf(target), folder)))
      console.warn("[file tree] left out a link to a folder around it:", linkPath)
    else addEntry(parent, linkPath, {name: baseName(linkPath), isDirectory: target.isDirectory}, folder)
  }

  const rootNode = new FileNode(root, name, true, false, false, depth === 0, [], depth)
  await readFolder(rootNode)
  await runJobs(jobs, MAX_FOLDERS)
  return rootNode
}
