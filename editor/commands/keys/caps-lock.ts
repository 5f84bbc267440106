import {Prec} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {isTurnedByCapsLock, runKey} from "../../visual"

/** A key means with Caps Lock what it does otherwise. */
export const capsLockKeys = Prec.highest(
  EditorView.domEventHandlers({
    keydown: (event, view) => isTurnedByCapsLock(event) && runKey(view, event),
  }),
)
