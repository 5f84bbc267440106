import {childPath, type FilePath, hasCode, parentFolder} from "../../../packages/core"
import type {FileResult} from "../../../packages/core/channels/files"
import {fsApi} from "../../services"
import type {FileNode} from "../../stores"
import {copyName, numberedName} from "./names"

export interface FileItem {
  path: FilePath
  name: string
  isDirectory: boolean
}

const MOST_NAMES = 9999
const isTaken = (result: FileResult) => hasCode(result, "EEXIST")

/** The folder that an action on a node works in: the node itself, or the one that holds the file. */
export function targetFolderFor(
  node: Pick<FileNode, "path" | "isDirectory"> | null | undefined,
  root: FilePath,
): FilePath {
  if (!node) return root
  return node.isDirectory ? node.path : parentFolder(node.path)
}

/** Copies an item into a folder under its own name or the first free copy name. */
export async function copyWithUniqueName(
  item: FileItem,
  folder: FilePath,
): Promise<{path: FilePath; result: FileResult}> {
  const pathOf = (name: string) => childPath(folder, name)
  for (let n = 0; n <= MOST_NAMES; n++) {
    const path = pathOf(n === 0 ? item.name : copyName(item.name, item.isDirectory, n))
    if (await fsApi.exists(path)) continue
    const result = await fsApi.copy(item.path, path, {overwrite: false})
    if (!isTaken(result)) return {path, result}
  }
  return {path: pathOf(item.name), result: {success: false, code: "EEXIST", message: ""}}
}

/** Creates an item under the typed name or the first free numbered one. */
export async function createWithNumberedName(
  name: string,
  isDirectory: boolean,
  attempt: (name: string) => Promise<FileResult>,
): Promise<{name: string; result: FileResult}> {
  for (let n = 1; ; n++) {
    const candidate = n === 1 ? name : numberedName(name, isDirectory, n)
    const result = await attempt(candidate)
    if (n === MOST_NAMES || !isTaken(result)) return {name: candidate, result}
  }
}
