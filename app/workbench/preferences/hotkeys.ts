import {base} from "w3c-keyname"
import {markdownShortcutDefinitions, readShortcut} from "../../../editor/shortcuts"

/** Keys that only prepare another one. */
const unfinished = [
  "Control",
  "Meta",
  "Alt",
  "AltGraph",
  "Shift",
  "CapsLock",
  "Dead",
  "Process",
  "Unidentified",
]

const isFunctionKey = (key: string) => /^F\d+$/.test(key)

/**
 * The key as an editor looks it up. A character is named by its place on the keyboard, since with modifiers it is
 * another one on each layout.
 */
function keyOf({key, keyCode}: KeyboardEvent) {
  if (key === " ") return "Space"
  return key.length === 1 ? (base[keyCode] ?? key.toLowerCase()) : key
}

/** The text of a pressed key, such as "Shift-Mod-k"; null while it is none yet, or one that writes or moves. */
export function shortcutFromKeyEvent(event: KeyboardEvent, isMac: boolean): string | null {
  const {key, altKey, shiftKey, ctrlKey, metaKey} = event
  if (unfinished.includes(key) || event.isComposing || event.getModifierState?.("AltGraph")) return null
  // There Alt alone writes other characters.
  const commands = ctrlKey || metaKey || (altKey && !(isMac && key.length === 1))
  if (!commands && !isFunctionKey(key) && !(shiftKey && key === " ")) return null
  const name = keyOf(event)
  // Where a digit needs Shift, Shift belongs to the digit.
  const isPartOfKey = key === name && /^[^a-z]$/.test(key)
  return [
    altKey && "Alt",
    shiftKey && !isPartOfKey && "Shift",
    isMac ? ctrlKey && "Ctrl" : metaKey && "Meta",
    (isMac ? metaKey : ctrlKey) && "Mod",
    name,
  ]
    .filter(Boolean)
    .join("-")
}

/** One text for all ways to write the same key. */
export function normalizeHotkey(text: string): string {
  const {modifiers, key} = readShortcut(text)
  return [...modifiers.toSorted(), key.toLowerCase()].filter(Boolean).join("-")
}

/** The commands that share a key with another one. */
export function findHotkeyConflicts(keyOf: (commandId: string) => string): ReadonlySet<string> {
  const keys = markdownShortcutDefinitions.map(({id}) => ({id, key: normalizeHotkey(keyOf(id))}))
  const isTaken = (id: string, key: string) => keys.some(other => other.id !== id && other.key === key)
  return new Set(keys.filter(({id, key}) => key && isTaken(id, key)).map(({id}) => id))
}
