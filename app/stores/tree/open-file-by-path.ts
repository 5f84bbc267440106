import {hasCode, isMarkdownNote, toFilePath} from "../../../packages/core"
import {fsApi} from "../../services"
import {useLayoutStore} from "../workspace/layout"
import {FileNode, type TabPresentation} from "./file-node"
import {useFileTreeStore} from "./file-tree-store"

export interface OpenFileOptions {
  /** A Markdown file that is missing opens all the same; its first save creates it. */
  createOnSave?: boolean
  /** Opening the file must not switch the workspace. */
  keepWorkspace?: boolean
  presentation?: TabPresentation
  /** The tab is forgotten when the window closes. */
  temporary?: boolean
}

/** Opens a file as a tab, for the user to see. Answers false for an empty path and for folders; rejects when it can't be read. */
export async function openFileByPath(path: string, options: OpenFileOptions = {}): Promise<boolean> {
  const target = toFilePath(path.trim())
  if (!target) return false
  let isMissing = false
  try {
    if (!(await fsApi.stat(target)).isFile) return false
  } catch (error) {
    isMissing = Boolean(options.createOnSave) && isMarkdownNote(target) && hasCode(error, "ENOENT")
    if (!isMissing) throw error
  }
  const tree = useFileTreeStore()
  const node = tree.treeManager?.findNode(target) ?? FileNode.file(target)
  if (isMissing) node.createOnSave = true
  if (options.keepWorkspace !== undefined) node.keepWorkspace = options.keepWorkspace
  if (options.presentation) node.tabPresentation = options.presentation
  useLayoutStore().showMiddle()
  await tree.updateOpenedFiles(node, options.temporary ? "drop" : "tab")
  return true
}
