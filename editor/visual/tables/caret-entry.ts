import {EditorView, type ViewUpdate} from "@codemirror/view"
import {isDragging, isLocked} from "../../syntax"
import {placeCaretInTable, tablesIn, widgetRangeRegistry} from "../widget-registries"

/**
 * Whether a caret belongs into the cells of a table that is drawn. In front of it and behind it there is no place for
 * text either, only for a caret that waits while the user is elsewhere.
 */
const belongsIntoTable = (view: EditorView, position: number) =>
  tablesIn(view).some(table => {
    const {from, to} = widgetRangeRegistry.get(table)?.() ?? {from: -1, to: -1}
    return position >= from && position <= to && (view.hasFocus || (position > from && position < to))
  })

const hasMoved = ({selectionSet, viewportChanged, focusChanged, startState, state}: ViewUpdate) =>
  selectionSet || viewportChanged || focusChanged || (isDragging(startState) && !isDragging(state))

/** A caret that a click, a command or a jump has put into the text of a table goes to its cell. */
export const caretIntoTable = EditorView.updateListener.of(update => {
  const {view, state} = update
  const {main, ranges} = state.selection
  if (!hasMoved(update) || ranges.length > 1 || !main.empty || isLocked(state) || isDragging(state)) return
  if (!belongsIntoTable(view, main.head)) return
  // What puts it there may still give the focus to the editor, or to a cell. Without the keyboard, the caret waits.
  queueMicrotask(() => {
    const {head, empty} = view.state.selection.main
    const isHere = view.dom.contains(view.root.activeElement)
    if (empty && isHere && belongsIntoTable(view, head)) placeCaretInTable(view, head)
  })
})
