import {type EditorView, runScopeHandlers} from "@codemirror/view"

/** With Caps Lock, Shift makes a small letter, for which a keymap looks up the key without Shift: redoing would undo. */
export const isTurnedByCapsLock = ({key, ctrlKey, metaKey, shiftKey}: KeyboardEvent) =>
  shiftKey && (ctrlKey || metaKey) && /^[a-z]$/.test(key)

/** Runs what a key is bound to in a scope, with Caps Lock as without. */
export function runKey(view: EditorView, event: KeyboardEvent, scope = "editor"): boolean {
  if (!isTurnedByCapsLock(event)) return runScopeHandlers(view, event, scope)
  const {key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey} = event
  const meant = {key: key.toUpperCase(), code, keyCode, ctrlKey, metaKey, altKey, shiftKey}
  return runScopeHandlers(view, new KeyboardEvent("keydown", meant), scope)
}
