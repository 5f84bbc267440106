/*
 * Deletes a file or folder by way of the trash, and falls back to deleting for good only after the
 * user agrees. Both attempts run inside the document service's deleteResource. The error code
 * ENOTRASH links the two stages: it alone leads to the question, while other errors go to the
 * caller.
 */
import {access, constants, lstat, rm} from "node:fs/promises"
import {basename, dirname, join} from "node:path"
import {codedError, errorCode, hasCode, whenReleased} from "../../packages/core"
import type {Removal} from "../../packages/core/channels/files"
import type {Dialogs, ShellWindow} from "../../shell"
import type {DocumentService} from "../documents"
import {logEvent} from "../logging"
import {readFolder} from "../read-folder"
import {texts} from "./texts"

async function moveToTrash(path: string) {
  // These two checks stay outside the try below, so a missing path or a parent folder without
  // write access fails with its own error and never leads to the offer to delete for good.
  await lstat(path)
  await access(dirname(path), constants.W_OK)
  // Finds the desktop's folders when it loads.
  const {default: trash} = await import("trash")
  try {
    // Names are no patterns: "[draft].md" is one file.
    await trash(path, {glob: false})
  } catch (error) {
    logEvent("warn", "files.trash.refused", {code: String(errorCode(error) ?? "")})
    throw codedError("ENOTRASH", "No trash takes the file")
  }
}

async function countFiles(folder: string): Promise<number> {
  // Subfolders add only what is in them: two files beside a folder with one file make 3.
  const counts = [...(await readFolder(folder))].map(([name, entry]) =>
    entry.isDirectory() ? countFiles(join(folder, name)) : 1,
  )
  return (await Promise.all(counts)).reduce((sum, count) => sum + count, 0)
}

interface TrashOptions {
  documentService: Pick<DocumentService, "deleteResource">
  dialogs: Pick<Dialogs, "looks" | "showMessage">
}

/** Deletes what a user wants to be rid of, so that it can be had back; asks first where that can't be. */
export function createTrash({documentService, dialogs}: TrashOptions) {
  async function isGivenUp(path: string, window: ShellWindow) {
    // lstat doesn't follow links, so a link to a folder is asked about as a file, and nothing
    // behind it is counted.
    const isFolder = (await lstat(path)).isDirectory()
    const words = texts[dialogs.looks.of(window).language]
    const name = basename(path)
    const answer = await dialogs.showMessage(
      {
        kind: "warning",
        title: words.delete,
        message: isFolder ? words.deleteFolder(name, await countFiles(path)) : words.deleteFile(name),
        detail: words.noTrash,
        buttons: [words.deleteForGood, words.cancel],
        defaultButton: 1,
        cancelButton: 1,
      },
      window,
    )
    // 0 is the place of "delete for good" among the buttons; reordering them must change this too.
    return answer === 0
  }

  return async (path: string, window: ShellWindow): Promise<Removal> => {
    try {
      await documentService.deleteResource(path, () => moveToTrash(path))
      return "trashed"
    } catch (error) {
      if (!hasCode(error, "ENOTRASH")) throw error
    }
    if (!(await isGivenUp(path, window))) return "kept"
    await documentService.deleteResource(path, () => whenReleased(() => rm(path, {recursive: true})))
    return "deleted"
  }
}
