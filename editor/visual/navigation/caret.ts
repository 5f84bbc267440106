import {EditorSelection} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"

/** Puts the caret at a position and the focus in the editor. */
export function selectAndFocus(view: EditorView, position: number): true {
  view.dispatch({selection: {anchor: position}, scrollIntoView: true, userEvent: "select"})
  view.focus()
  return true
}

/** Takes the caret off the side of the character that it was drawn at, before a widget gets the focus. */
export function resetCaretSide(view: EditorView) {
  const {main} = view.state.selection
  if (!main.empty || !main.assoc) return
  const caret = EditorSelection.cursor(main.head, 0, main.bidiLevel ?? undefined, main.goalColumn)
  view.dispatch({selection: caret, userEvent: "select"})
}

export const focusQuietly = (element: HTMLElement) => element.focus({preventScroll: true})

/** Whether the caret stands on the same visual line as another position. */
export function isOnLineOf(view: EditorView, position: number): boolean {
  const {head, assoc} = view.state.selection.main
  const caret = view.coordsAtPos(head, assoc || 1)
  const other = view.coordsAtPos(position)
  if (!caret || !other) return false
  return Math.abs(caret.top - other.top) <= Math.max(2, (caret.bottom - caret.top) / 2)
}
