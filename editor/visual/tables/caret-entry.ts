import {EditorView} from "@codemirror/view"
import {isLocked} from "../../syntax"
import {placeCaretInTable, widgetRangeRegistry} from "../widget-registries"

/** Whether a position lies inside the text of a table that is drawn. */
const isInTable = ({contentDOM}: EditorView, position: number) =>
  [...contentDOM.querySelectorAll("[data-qz-table]")].some(table => {
    const range = widgetRangeRegistry.get(table)?.()
    return range && range.from < position && range.to > position
  })

/** A caret that a command or a jump has put into the text of a table goes to its cell. */
export const caretIntoTable = EditorView.updateListener.of(({view, selectionSet, viewportChanged}) => {
  const {main, ranges} = view.state.selection
  if (!(selectionSet || viewportChanged) || ranges.length > 1 || !main.empty || isLocked(view.state)) return
  if (!isInTable(view, main.head)) return
  // What puts it there may still give the editor the focus.
  queueMicrotask(() => {
    const {head, empty} = view.state.selection.main
    if (empty && view.dom.isConnected && isInTable(view, head)) placeCaretInTable(view, head)
  })
})
