import type {EditorView} from "@codemirror/view"
import {enclosing} from "../../syntax"
import {dropPosition} from "../../visual"

/**
 * Notes where a press lands that may open the menu: what shows there can move as soon as the browser puts the caret there.
 * Answers the function that brings the caret to that place, unless it is selected.
 */
export function followPresses(view: EditorView, signal: AbortSignal): () => void {
  let pressed: number | undefined
  const note = (event: PointerEvent) => {
    pressed = event.button === 0 && !event.ctrlKey ? undefined : dropPosition(view, event)
  }
  view.dom.addEventListener("pointerdown", note, {capture: true, signal})
  return () => {
    const {state} = view
    const {from, to} = state.selection.main
    // A key opens the menu where the caret is.
    if (pressed === undefined || pressed > state.doc.length || (pressed >= from && pressed <= to)) return
    // A rule is no place for a caret.
    const rule = enclosing(state, pressed, 1, "HorizontalRule")
    view.dispatch({
      selection: rule ? {anchor: rule.from, head: rule.to} : {anchor: pressed},
      userEvent: "select.pointer",
    })
  }
}
