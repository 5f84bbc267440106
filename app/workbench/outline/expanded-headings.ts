import {shallowReactive} from "vue"
import {isRecord, outlineKey, withoutTrailingSeparators} from "../../../packages/core"
import {userStateApi} from "../../services"

const STORAGE_KEY = "folivant:outline-expanded:v4"
const MIGRATION = "outline-v4"
/** Milliseconds between the last change and its way to the host. */
const SAVE_DELAY = 180

type StoredStates = Record<string, {expandedKeys: string[]}>

/** What all windows of this machine remember, at once and whether or not the host can be asked. */
function readStorage(): StoredStates {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "{}")
    if (!isRecord(stored)) return {}
    const isState = (state: unknown) => isRecord(state) && Array.isArray(state.expandedKeys)
    return Object.fromEntries(Object.entries(stored).filter(([, state]) => isState(state))) as StoredStates
  } catch {
    return {}
  }
}

function writeStorage(key: string, expandedKeys: string[]) {
  try {
    // Other windows may have written meanwhile.
    localStorage.setItem(STORAGE_KEY, JSON.stringify({...readStorage(), [key]: {expandedKeys}}))
  } catch {}
}

/**
 * Which headings are open, by file. Beside this window's storage the database of the workspace keeps them, so that
 * they come along with the folder. Files are told apart without regard to case, folders above them included.
 */
export function createExpandedHeadings() {
  const byFile = shallowReactive(new Map<string, string[]>())
  for (const [key, {expandedKeys}] of Object.entries(readStorage())) byFile.set(key, expandedKeys)

  let root = ""
  let unsaved: StoredStates = {}
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Undefined for files outside the workspace. */
  const relative = (key: string) => {
    const folder = `${outlineKey(withoutTrailingSeparators(root))}/`
    return key.startsWith(folder) ? key.slice(folder.length) : undefined
  }

  async function save() {
    clearTimeout(timer)
    const states = unsaved
    unsaved = {}
    if (!root || !Object.keys(states).length) return
    try {
      await userStateApi.saveOutlineMany(root, states)
    } catch (error) {
      console.error("Could not save outline state to SQLite", error)
      unsaved = {...states, ...unsaved}
    }
  }

  return {
    save,
    of: (path: string) => byFile.get(outlineKey(path)),

    set(path: string, expandedKeys: string[]) {
      const key = outlineKey(path)
      byFile.set(key, expandedKeys)
      writeStorage(key, expandedKeys)
      const name = relative(key)
      if (name === undefined) return
      unsaved[name] = {expandedKeys}
      clearTimeout(timer)
      timer = setTimeout(save, SAVE_DELAY)
    },

    /** Takes over what the workspace remembers, after telling it what this window knows. */
    async useWorkspace(folder: string) {
      await save()
      root = folder
      unsaved = {}
      if (!folder) return
      const known: StoredStates = {}
      for (const [key, expandedKeys] of byFile) {
        const name = relative(key)
        if (name !== undefined) known[name] = {expandedKeys}
      }
      const isMigrated = await userStateApi.hasMigration(folder, MIGRATION)
      if (Object.keys(known).length) await userStateApi.saveOutlineMany(folder, known)
      if (!isMigrated) await userStateApi.markMigration(folder, MIGRATION, "localStorage-v4")
      const stored = await userStateApi.loadOutline(folder)
      if (root !== folder) return
      for (const [name, {expandedKeys}] of Object.entries(stored)) {
        const key = outlineKey(`${withoutTrailingSeparators(folder)}/${name}`)
        if (!unsaved[name]) byFile.set(key, expandedKeys)
      }
    },
  }
}
