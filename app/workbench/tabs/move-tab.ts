/*
 * Opens a tab's file in a new window and then removes the tab here. Deleted or failed files are
 * left alone, and an error keeps the tab in place.
 */
import {hasCode} from "../../../packages/core"
import {documentLifecycle} from "../../services"
import {type FileNode, useExtensionTabsStore, useFileTreeStore} from "../../stores"
import {openFileInNewWindow} from "../explorer/open-in-new-window"

interface TabMove {
  file: FileNode
  screenX: number
  screenY: number
}

/** What the tabs tell of the documents. */
interface TabMarks {
  dirtyPaths: ReadonlySet<string>
  failedPaths: ReadonlySet<string>
}

/** Gives a tab a window of its own, after its unsaved edits were settled. */
export async function moveTabToNewWindow(
  {file, screenX, screenY}: TabMove,
  {dirtyPaths, failedPaths}: TabMarks,
): Promise<void> {
  const tree = useFileTreeStore()
  const {path} = file
  if (tree.isPathDeleted(path) || failedPaths.has(path)) return
  // An extension tab in front hides the active file, which then counts as not shown.
  const isShown = path === tree.activeFile?.path && !useExtensionTabsStore().activeId
  const move = () => openFileInNewWindow(path, {screenX, screenY}, {restoreWindow: false})
  try {
    if (isShown || dirtyPaths.has(path)) await documentLifecycle.run("close", move, [path])
    else await move()
  } catch (error) {
    // A cancelled or overtaken move is an ordinary outcome and isn't reported; the tab stays.
    if (!hasCode(error, "CANCELLED", "OVERTAKEN"))
      await documentLifecycle.reportError(error, {reason: "close", paths: [path], retryable: false})
    return
  }
  tree.forceRemoveOpenedFile(file)
}
