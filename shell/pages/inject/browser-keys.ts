import {onUnused} from "./unused-events"

/**
 * What the browser would do with a key that no page handler used: open windows, search, print … Only its keys for larger
 * and smaller pages ("+", "-" and "0") go on to it.
 */
const commandKeys = new Set([..."abcdefghijklmnopqrstuvwxyz123456789", "tab", "f4", "pageup", "pagedown"])
/** Editing keys that pages leave to the browser. */
const editingKeys = new Set([..."acvxyz"])
/** On a Mac these hide and minimise the window. */
const macWindowKeys = new Set([..."hm"])
const functionKeys = new Set(["f1", "f3", "f5", "f6", "f7", "f10", "f11", "f12"])

export function isBrowserCommand({key, ctrlKey, metaKey, altKey, shiftKey}: KeyboardEvent) {
  const name = key.toLowerCase()
  // With Shift, F10 asks for the context menu, which is the page's own.
  if (functionKeys.has(name)) return !(name === "f10" && shiftKey)
  // Its task manager.
  if (name === "escape") return shiftKey
  const isMac = navigator.platform.startsWith("Mac")
  if (altKey && !ctrlKey && !metaKey)
    return ["arrowleft", "arrowright", "home", "d", "e", "f"].includes(name) && !isMac
  if (!(isMac ? metaKey : ctrlKey) || altKey || (isMac && macWindowKeys.has(name))) return false
  if (editingKeys.has(name)) return shiftKey && (name === "a" || name === "c")
  return commandKeys.has(name)
}

/** Keeps the browser's own shortcuts from acting, and leaves the page every chance to use the key first. */
export function keepBrowserKeysQuiet() {
  const refuse = (event: Event) => event.preventDefault()
  onUnused("keydown", isBrowserCommand, refuse)
  // Listening to the wheel slows scrolling, so only while the key is down.
  const watchWheel = (event: KeyboardEvent) =>
    event.key === "Control" && addEventListener("wheel", refuse, {passive: false})
  addEventListener("keydown", watchWheel, true)
  addEventListener("keyup", event => event.key === "Control" && removeEventListener("wheel", refuse), true)
  addEventListener("blur", () => removeEventListener("wheel", refuse))
}
