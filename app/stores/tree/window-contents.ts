import {
  type FilePath,
  isPathWithin,
  pathKey,
  toFilePath,
  toForwardSlashes,
  withoutTrailingSeparators,
} from "../../../packages/core"
import {type TabPresentation, validTabPresentation} from "../../../packages/plugin-core"
import {type JsonStateFile, text, textList} from "../../services/state-files"
import {listOpenFolders} from "./file-node"
import {FileTreeManager} from "./file-tree-manager"

interface RecordedTab {
  path: FilePath
  keepWorkspace: boolean
  presentation?: TabPresentation
}

/** What a window showed of its folder, as its record tells. */
export interface WindowContents {
  tabs: RecordedTab[]
  pinnedPaths: FilePath[]
  /** Empty when no tab was in front. */
  activePath: FilePath
  /** The expanded folders; nothing when the record doesn't tell. */
  openFolders?: FilePath[]
}

/** The stored entries of a map from texts. */
const pairs = (stored: unknown): [string, unknown][] =>
  (Array.isArray(stored) ? stored : []).filter(entry => Array.isArray(entry) && typeof entry[0] === "string")

function readOpenFolders(file: JsonStateFile): string[] | undefined {
  const treeJson = text(file.get("treeJson"), "")
  try {
    return treeJson ? listOpenFolders(FileTreeManager.fromJson(treeJson).getRoot()) : undefined
  } catch (error) {
    console.warn("merge tree state failed", error)
    return undefined
  }
}

/** The folder that a record was written for; empty when it holds none. */
export const recordedFolder = (file: JsonStateFile) => text(file.get("workDir"), "")

/** @param folder where the recorded folder is now: its paths follow */
export function readWindowContents(file: JsonStateFile, folder: string): WindowContents {
  const recorded = withoutTrailingSeparators(recordedFolder(file))
  const placeOf = (path: string) =>
    toFilePath(isPathWithin(path, recorded) ? folder + toForwardSlashes(path).slice(recorded.length) : path)
  const pathsOf = (key: string) => textList(file.get(key), []).map(placeOf)
  const kept = new Set(pathsOf("keepWorkspacePaths").map(path => pathKey(path)))
  const presentations = new Map(
    pairs(file.get("tabPresentations")).map(([path, presentation]) => [
      pathKey(placeOf(path)),
      validTabPresentation(presentation),
    ]),
  )
  return {
    tabs: pathsOf("openedPaths").map(path => ({
      path,
      keepWorkspace: kept.has(pathKey(path)),
      presentation: presentations.get(pathKey(path)),
    })),
    pinnedPaths: pathsOf("pinnedPaths"),
    activePath: placeOf(text(file.get("activePath"), "")),
    openFolders: readOpenFolders(file)?.map(placeOf),
  }
}

/** What several windows showed, in one; the first says which tab is in front. Only files in the folder come along. */
export function joinWindowContents(windows: readonly WindowContents[], folder: string): WindowContents {
  const isInside = (path: string) =>
    isPathWithin(path, folder) && !toForwardSlashes(path).split("/").includes("..")
  return {
    tabs: windows.flatMap(({tabs}) => tabs).filter(({path}) => isInside(path)),
    pinnedPaths: windows.flatMap(({pinnedPaths}) => pinnedPaths),
    activePath: windows[0]?.activePath ?? toFilePath(""),
    openFolders: windows.flatMap(({openFolders = []}) => openFolders),
  }
}
