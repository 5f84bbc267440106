/*
 * Opens a workspace document in a tab and then asks again and again until a text editor reports on
 * it. The workspace root and the path are fixed at the start and compared in every round, so the
 * answer can't come from a document the user has switched to meanwhile.
 */
import {nextTick} from "vue"
import {toFilePath} from "../../../packages/core"
import {type AgentDocumentInfo, getTextEditorContextAPI} from "../../../packages/plugin-core"
import {FileNode, useExtensionTabsStore, useFileTreeStore} from "../../stores"
import type {WorkspaceAgentAPI} from "../workspace/workspace-agent-api"
import {HostToolError} from "./tool-error"

/**
 * 100 rounds with pauses of 50 ms make about five seconds of waiting before giving up.
 */
const ROUNDS = 100
const ROUND_MS = 50

function activeDocument(): AgentDocumentInfo | undefined {
  try {
    return getTextEditorContextAPI().getDocumentInfo()
  } catch {
    return undefined // its view isn't there yet
  }
}

/** Opens a document of the workspace in a tab and waits until its text can be worked on. */
export async function openDocument(workspace: WorkspaceAgentAPI, fileId: string, signal: AbortSignal) {
  const {rootPath} = workspace.getContext()
  const file = await workspace.findDocument(fileId)
  if (!file || !rootPath)
    throw new HostToolError("UNKNOWN_DOCUMENT", "Use a file ID from list_documents in this workspace.")
  // The lookup may have taken a while; a request cancelled by then must not switch the user's tab.
  signal.throwIfAborted()
  const tree = useFileTreeStore()
  const path = toFilePath(file.path)
  // A file that the tree has no node for gets a new one made from its path.
  await tree.updateOpenedFiles(tree.treeManager?.findNode(path) ?? FileNode.file(path))
  useExtensionTabsStore().showDocument()
  for (let round = 0; round < ROUNDS; round++) {
    // Gives Vue the chance to render the new tab before its editor is asked for.
    await nextTick()
    signal.throwIfAborted()
    if (workspace.getContext().rootPath !== rootPath)
      throw new HostToolError("WORKSPACE_CHANGED", "Workspace changed while opening the document.")
    if (tree.activeFile?.path !== path)
      throw new HostToolError("DOCUMENT_CHANGED", "Active document changed while opening.")
    const editor = activeDocument()
    if (editor) return {fileId, editor}
    await new Promise(resolve => setTimeout(resolve, ROUND_MS))
  }
  throw new HostToolError(
    "EDITOR_UNAVAILABLE",
    "Document opened; text editor context is not available yet. Read workspace context or use read_document.",
  )
}
