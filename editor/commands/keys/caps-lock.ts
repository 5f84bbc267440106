import {Prec} from "@codemirror/state"
import {EditorView, runScopeHandlers} from "@codemirror/view"

/**
 * With Caps Lock, Shift makes a small letter, for which a keymap looks up the key without Shift: redoing would undo.
 * Such a key means what it does otherwise.
 */
export const capsLockKeys = Prec.highest(
  EditorView.domEventHandlers({
    keydown(event, view) {
      const {key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey} = event
      if (!shiftKey || !(ctrlKey || metaKey) || !/^[a-z]$/.test(key)) return false
      const meant = {key: key.toUpperCase(), code, keyCode, ctrlKey, metaKey, altKey, shiftKey}
      return runScopeHandlers(view, new KeyboardEvent("keydown", meant), "editor")
    },
  }),
)
