/*
 * Builds one workspace API for assistants and plugins and registers a getter that hands out this
 * same object. Its members are functions that read the file tree store when called, so a changed
 * folder or selection shows without registering anew.
 */
import {toRaw} from "vue"
import {samePath} from "../../../../packages/core"
import {registerWorkspaceAgentAPI} from "../../../../packages/plugin-core"
import {createWorkspaceAgentAPI, searchWorkspaceText} from "../../../ai"
import {documentsApi, fsApi, searchApi} from "../../../services"
import {type FileNode, useFileTreeStore} from "../../../stores"
import {editorRepo} from "./editor-repo"

/**
 * Walks depth first. All levels push into the one array passed down, directories themselves and
 * drafts are left out, and a missing root gives an empty list.
 */
function filesBelow(node: FileNode | undefined, files: FileNode[] = []): FileNode[] {
  for (const child of node?.children ?? [])
    if (child.isDirectory) filesBelow(child, files)
    else if (!child.isDraft) files.push(child)
  return files
}

const toPath = (file: FileNode | null) => file?.path

/** What the user writes at the moment, the last keys included. */
function readActive(path: string) {
  const current = editorRepo.getCurEditorPath()
  // Null means that the path isn't the one in the current editor.
  if (!current || !samePath(current, path)) return null
  const editor = editorRepo.getCurEditor()!
  return editor.mode === "visual" ? editor.getContent() : documentsApi.read(path)
}

const workspace = createWorkspaceAgentAPI({
  root: () => useFileTreeStore().workDir ?? "",
  // The raw tree spares the walk Vue's proxy around every node.
  files: () => filesBelow(toRaw(useFileTreeStore().treeManager?.getRoot())),
  active: () => toPath(useFileTreeStore().activeFile),
  selected: () => useFileTreeStore().selectedPath ?? undefined,
  opened: () => useFileTreeStore().opendFiles.map(({path}) => path),
  readText: documentsApi.read,
  readActive,
  realPath: fsApi.realPath,
  stat: fsApi.stat,
  search: (root, query, signal) => searchWorkspaceText(searchApi, root, query, signal),
})

// For assistants and plugins.
registerWorkspaceAgentAPI(() => workspace)
