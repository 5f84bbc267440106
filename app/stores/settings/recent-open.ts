/*
 * Keeps two short lists of paths, which a state file stores under separate keys. Opening a path
 * moves it to the front without duplicates, and the oldest falls off beyond the limit.
 */
import {defineStore} from "pinia"
import {ref} from "vue"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

const MAX_ENTRIES = 10

/**
 * Opening "b" with ["a", "b", "c"] gives ["b", "a", "c"]. Paths are compared as exact strings.
 */
const withNewest = (paths: readonly string[], path: string) =>
  [path, ...paths.filter(other => other !== path)].slice(0, MAX_ENTRIES)

/** The folders and files that were opened last, newest first. */
export const useRecentOpenStore = defineStore("recent-open", () => {
  const recentDirs = ref<string[]>([])
  const recentFiles = ref<string[]>([])

  const setCurrentDir = (path: string) => {
    // A path that already leads causes no assignment, so watchers of the list aren't woken.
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

  async function saveState(file: JsonStateFile) {
    file.set("recentDirs", recentDirs.value)
    file.set("recentFiles", recentFiles.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    // Lists that the file lacks keep their present content. The copy keeps later changes here
    // apart from the file's own array.
    recentDirs.value = [...file.get("recentDirs", recentDirs.value)]
    recentFiles.value = [...file.get("recentFiles", recentFiles.value)]
    return WorkspaceResult.SUCCESS
  }

  return {
    recentDirs,
    recentFiles,
    maxLimit: MAX_ENTRIES,
    setCurrentDir,
    setCurrentFile,
    clear,
    debug,
    dump: debug,
    saveState,
    loadState,
  }
})
