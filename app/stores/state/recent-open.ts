/*
 * Keeps recently opened folders and files in two separate lists, which `storedIn` saves and loads
 * under their own keys. Opening a path replaces the list with a new array instead of changing it
 * in place.
 */
import {defineStore} from "pinia"
import {textList} from "../../services/state-files"
import {refOf, type Stored, storedIn} from "../stored-values"

const MAX_ENTRIES = 10

const paths: Stored<string[]> = {initial: [], check: textList}

/**
 * Moves a known path to the front instead of repeating it: "b" added to ["a", "b"] gives ["b",
 * "a"]. An eleventh path pushes out the last.
 */
const withNewest = (paths: readonly string[], path: string) =>
  [path, ...paths.filter(other => other !== path)].slice(0, MAX_ENTRIES)

/** The folders and files that were opened last, newest first. */
export const useRecentOpenStore = defineStore("recent-open", () => {
  const recentDirs = refOf(paths)
  const recentFiles = refOf(paths)

  const setCurrentDir = (path: string) => {
    // A path that is already first leaves the ref unassigned, so its watchers don't run.
    if (recentDirs.value[0] !== path) recentDirs.value = withNewest(recentDirs.value, path)
  }
  const setCurrentFile = (path: string) => {
    if (recentFiles.value[0] !== path) recentFiles.value = withNewest(recentFiles.value, path)
  }
  const clear = () => {
    recentDirs.value = []
    recentFiles.value = []
  }
  const debug = () => console.log("recent-open", recentDirs.value, recentFiles.value, MAX_ENTRIES)

  return {
    recentDirs,
    recentFiles,
    maxLimit: MAX_ENTRIES,
    setCurrentDir,
    setCurrentFile,
    clear,
    debug,
    dump: debug,
    ...storedIn({recentDirs: paths, recentFiles: paths}, {recentDirs, recentFiles}),
  }
})
