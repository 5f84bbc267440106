import {hasCode} from "../../../packages/core"
import {documentLifecycle} from "../../services"
import {type FileNode, useExtensionTabsStore, useFileTreeStore} from "../../stores"
import type {MarkdownPane} from "../../views/pane/use-markdown-pane"
import {openFileInNewWindow} from "../explorer/open-in-new-window"

/** Gives a tab a window of its own, after its unsaved edits were settled. */
export async function moveTabToNewWindow(
  {state, sessions, reportDocumentFailure}: MarkdownPane,
  {file, screenX, screenY}: {file: FileNode; screenX: number; screenY: number},
): Promise<void> {
  const tree = useFileTreeStore()
  const {path} = file
  if (tree.isPathDeleted(path) || state.failedPaths.has(path)) return
  const document = sessions.state(path)
  const isShown = path === state.sessionPath && !useExtensionTabsStore().activeId
  const isUnsettled =
    document && (document.revision !== document.persistedRevision || document.resourceState !== "present")
  const move = () => openFileInNewWindow(path, {screenX, screenY}, {restoreWindow: false})
  try {
    if (isShown || isUnsettled) await documentLifecycle.run("close", move, [path])
    else await move()
  } catch (error) {
    if (!hasCode(error, "CANCELLED", "OVERTAKEN")) await reportDocumentFailure(error)
    return
  }
  tree.forceRemoveOpenedFile(file)
}
