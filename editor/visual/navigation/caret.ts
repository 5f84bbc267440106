import {EditorSelection, type SelectionRange} from "@codemirror/state"
import type {EditorView, Rect} from "@codemirror/view"

/** The column, in pixels from the text's left edge, that vertical moves try to keep. */
export const goalColumnOf = ({contentDOM}: EditorView, caret: SelectionRange, rect: Rect) =>
  caret.goalColumn ?? Math.floor(rect.left - contentDOM.getBoundingClientRect().left)

/** The column that the caret keeps on its way up or down. */
export function caretColumn(view: EditorView): number | undefined {
  const {main} = view.state.selection
  const rect = view.coordsAtPos(main.head, main.assoc || 1)
  return rect ? goalColumnOf(view, main, rect) : main.goalColumn
}

/** Where in the window a column is. */
export const columnX = ({contentDOM}: EditorView, column: number) =>
  contentDOM.getBoundingClientRect().left + column

/** Puts the caret at a position and the focus in the editor. Vertical moves name the column that they keep. */
export function selectAndFocus(view: EditorView, position: number, goalColumn?: number): true {
  const caret = EditorSelection.cursor(position, undefined, undefined, goalColumn)
  view.dispatch({selection: EditorSelection.create([caret]), scrollIntoView: true, userEvent: "select"})
  view.focus()
  return true
}

/**
 * Readies the selection for a widget that has got the focus: a caret leaves the side of the character that it was drawn
 * at. What is selected keeps the column in which the caret comes out again.
 */
export function leaveCaret(view: EditorView, goalColumn?: number) {
  const {anchor, head, empty, assoc, bidiLevel, goalColumn: known} = view.state.selection.main
  if (known === goalColumn && !(empty && assoc)) return
  const range = empty
    ? EditorSelection.cursor(head, 0, bidiLevel ?? undefined, goalColumn)
    : EditorSelection.range(anchor, head, goalColumn)
  view.dispatch({selection: EditorSelection.create([range]), userEvent: "select"})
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
