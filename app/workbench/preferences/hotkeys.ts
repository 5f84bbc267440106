import {markdownShortcutDefinitions, normalizeHotkey} from "../../../editor/shortcuts"

type KeyOf = (commandId: string) => string

/** What the application's own keys do, wherever the user writes. */
const ownKeys: Readonly<Record<string, readonly string[]>> = {
  save: ["Mod-s", "Shift-Mod-s", "Alt-Mod-s"],
  find: ["Mod-f"],
  undo: ["Mod-z"],
  redo: ["Mod-y", "Shift-Mod-z"],
  cut: ["Mod-x"],
  copy: ["Mod-c"],
  paste: ["Mod-v", "Shift-Mod-v"],
  select_all: ["Mod-a"],
  editing_mode: ["Shift-Mod-1", "Shift-Mod-2", "Shift-Mod-3"],
}

/** What else has a command's key: another command, or something that the application does. */
export function otherUseOfKey(commandId: string, keyOf: KeyOf): string | undefined {
  const key = normalizeHotkey(keyOf(commandId))
  const hasKey = (other: string) => normalizeHotkey(other) === key
  if (!key) return undefined
  const command = markdownShortcutDefinitions.find(({id}) => id !== commandId && hasKey(keyOf(id)))
  return command?.id ?? Object.keys(ownKeys).find(use => ownKeys[use]!.some(hasKey))
}

/** The commands whose key has another use. */
export const findHotkeyConflicts = (keyOf: KeyOf): ReadonlySet<string> =>
  new Set(markdownShortcutDefinitions.map(({id}) => id).filter(id => otherUseOfKey(id, keyOf)))
