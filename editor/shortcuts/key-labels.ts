// Key texts name a sign by its place on an English keyboard, since keymaps look it up by that: "Mod-;" is Ctrl+Ü on
// a German one. People read what stands on their own key, which is known once they have pressed it.

const storageKey = "folivant.key-labels"

const isSign = (name: string) => /^[^\p{L}\d]$/u.test(name)

function readLabels(): Record<string, unknown> {
  try {
    return JSON.parse(localStorage.getItem(storageKey) ?? "{}")
  } catch {
    // Storage that can't be read counts as empty.
    return {}
  }
}

/** What stands on the key that has this name in key texts. */
export function labelOfKey(name: string): string {
  const label = isSign(name) && readLabels()[name]
  return typeof label === "string" ? label : name
}

/** What stands on each key of the user's keyboard, by the key's place; undefined where that can't be told. */
export type KeyboardLayout = ReadonlyMap<string, string> | undefined

export async function readKeyboardLayout(): Promise<KeyboardLayout> {
  const {keyboard} = navigator as {keyboard?: {getLayoutMap(): Promise<KeyboardLayout>}}
  return keyboard?.getLayoutMap().catch(() => undefined)
}

function labelOfPressed(name: string, {key, code, shiftKey}: KeyboardEvent, layout: KeyboardLayout) {
  const typed = key.toLowerCase()
  // Shift makes another sign of a sign.
  const isOther = shiftKey && typed === key && typed !== name
  return isOther ? layout?.get(code) : typed
}

/** Remembers what stands on the key that was pressed. */
export function learnKeyLabel(name: string, event: KeyboardEvent, layout: KeyboardLayout) {
  const label = isSign(name) && labelOfPressed(name, event, layout)
  // Keyboards of other scripts carry the English signs beside their own.
  const isReadable = label && /^[\p{Script=Latin}\P{L}]$/u.test(label)
  if (!isReadable || label === labelOfKey(name)) return
  try {
    localStorage.setItem(storageKey, JSON.stringify({...readLabels(), [name]: label}))
  } catch {
    // The key then shows under its name.
  }
}
