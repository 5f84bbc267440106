import {EditorSelection, type SelectionRange} from "@codemirror/state"
import type {EditorView, Rect} from "@codemirror/view"

/** The column, in pixels from the text's left edge, that vertical moves try to keep. */
export const goalColumnOf = ({contentDOM}: EditorView, caret: SelectionRange, rect: Rect) =>
  caret.goalColumn ?? Math.floor(rect.left - contentDOM.getBoundingClientRect().left)

/** Puts the caret at a position and the focus in the editor. Vertical moves name the column that they keep. */
export function selectAndFocus(view: EditorView, position: number, goalColumn?: number): true {
  const caret = EditorSelection.cursor(position, undefined, undefined, goalColumn)
  view.dispatch({selection: EditorSelection.create([caret]), scrollIntoView: true, userEvent: "select"})
  view.focus()
  return true
}

/** Takes the caret off the side of the character that it was drawn at, before a widget gets the focus. */
export function resetCaretSide(view: EditorView) {
  const {main} = view.state.selection
  if (!main.empty || !main.assoc) return
  const caret = EditorSelection.cursor(main.head, 0, main.bidiLevel ?? undefined, main.goalColumn)
  view.dispatch({selection: EditorSelection.create([caret]), userEvent: "select"})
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
