import {markdownShortcutDefinitions, normalizeHotkey} from "../../../editor/shortcuts"

/** The commands that share a key with another one. */
export function findHotkeyConflicts(keyOf: (commandId: string) => string): ReadonlySet<string> {
  const keys = markdownShortcutDefinitions.map(({id}) => ({id, key: normalizeHotkey(keyOf(id))}))
  const isTaken = (id: string, key: string) => keys.some(other => other.id !== id && other.key === key)
  return new Set(keys.filter(({id, key}) => key && isTaken(id, key)).map(({id}) => id))
}
