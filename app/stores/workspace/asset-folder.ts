import {folderOf} from "../../../packages/core"
import {useFileTreeStore} from "../tree/file-tree-store"

/** Holds the files of notes, beside them or in the workspace. Its name is what stored notes refer to. */
const ASSET_FOLDER = ".assert"

interface AssetPlace {
  /** Beside the note, at the workspace's root, or in a folder of the user's. */
  location: "document" | "project" | "custom"
  customDirectory: string
}

/** The folder in which a note's own files are to be stored; nothing when there is no such place. */
export function assetFolderFor(note: string, {location, customDirectory}: AssetPlace): string | undefined {
  if (location === "custom") return customDirectory || undefined
  const folder = location === "document" ? folderOf(note) : useFileTreeStore().workDir
  return folder ? `${folder}/${ASSET_FOLDER}` : undefined
}
