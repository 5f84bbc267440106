import {base} from "w3c-keyname"
import {labelOfKey} from "./key-labels"

// A key as text, in the editing framework's notation: "Shift-Mod-k".

/** In the order in which they are shown. */
const modifierNames = ["Alt", "Shift", "Ctrl", "Meta", "Mod"] as const

const macSymbols: Record<string, string> = {Mod: "⌘", Alt: "⌥", Shift: "⇧", Ctrl: "⌃"}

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
 * The name by which keymaps find a pressed key. A character is named by its place on the keyboard, since with
 * modifiers it is another one on each layout.
 */
export function keyName({key, keyCode}: Pick<KeyboardEvent, "key" | "keyCode">): string {
  if (key === " ") return "Space"
  return key.length === 1 ? (base[keyCode] ?? key.toLowerCase()) : key
}

/** The text of a pressed key; null while it is none yet, or one that writes or moves. */
export function shortcutFromKeyEvent(event: KeyboardEvent, isMac: boolean): string | null {
  const {key, altKey, shiftKey, ctrlKey, metaKey} = event
  if (unfinished.includes(key) || event.isComposing || event.getModifierState?.("AltGraph")) return null
  // There Alt alone writes other characters.
  const commands = ctrlKey || metaKey || (altKey && !(isMac && key.length === 1))
  if (!commands && !isFunctionKey(key) && !(shiftKey && key === " ")) return null
  const name = keyName(event)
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

/** A key text in its parts; the key itself may be "-". */
function readShortcut(text: string) {
  let key = text.trim()
  const modifiers = modifierNames.filter(name => {
    const found = new RegExp(`(^|-)${name}-`, "i").exec(key)
    if (found) key = key.slice(0, found.index) + found[1] + key.slice(found.index + found[0].length)
    return found
  })
  return {modifiers, key}
}

/** One text for all ways to write the same key. */
export function normalizeHotkey(text: string): string {
  const {modifiers, key} = readShortcut(text)
  return [...modifiers.toSorted(), key.toLowerCase()].filter(Boolean).join("-")
}

/** A key text as people read it, such as "Shift + Ctrl + K". */
export function formatShortcut(text: string, isMac: boolean): string {
  const {modifiers, key: name} = readShortcut(text)
  const shown = modifiers.map(name => (isMac ? (macSymbols[name] ?? name) : name === "Mod" ? "Ctrl" : name))
  const key = labelOfKey(name)
  const capital = key.toUpperCase()
  return [...shown, capital.length === 1 ? capital : key].filter(Boolean).join(" + ")
}
