import {type EditorView, runScopeHandlers} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {isComposing} from "../../syntax"
import {leaveBlockWidget} from "./across-blocks"
import {leaveCaret} from "./caret"

/** Whether a key is pressed alone and means the key itself, not a step of an input method. */
const isPlainKey = ({state}: EditorView, event: KeyboardEvent) =>
  !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) &&
  !(event.isComposing || isComposing(state))

/** Undoes or redoes in the editor what a key pressed in a widget asks for. Answers whether it was such a key. */
export function runHistoryKey(view: EditorView, event: KeyboardEvent): boolean {
  const {ctrlKey, metaKey, altKey, key} = event
  const isHistoryKey = (ctrlKey || metaKey) && !altKey && /^[zy]$/i.test(key)
  return isHistoryKey && runScopeHandlers(view, event, "editor")
}

/**
 * Gives the focusable element of a block widget its keys: arrows lead on, Enter shows the source, Backspace and
 * Delete remove the block. Undo and redo go to the editor.
 */
export function bindBlockWidgetKeys(
  editor: EditorContext,
  view: EditorView,
  element: HTMLElement,
  range: () => {from: number; to: number},
  showSource = ({from, to} = range()) => editor.revealSource(from, to),
) {
  const run = (key: string): boolean => {
    const {from, to} = range()
    if (key === "ArrowLeft" || key === "ArrowRight") return leaveBlockWidget(view, from, key === "ArrowLeft")
    if (key === "ArrowUp" || key === "ArrowDown")
      return leaveBlockWidget(view, from, key === "ArrowUp", view.state.selection.main.goalColumn)
    if (key === "Enter") showSource()
    else if ((key === "Backspace" || key === "Delete") && !editor.isReadOnly()) {
      editor.replaceRange(from, to, "")
      view.focus()
    } else return false
    return true
  }
  element.addEventListener("focus", () => leaveCaret(view))
  element.addEventListener("keydown", event => {
    if (event.target !== element) return
    if (!runHistoryKey(view, event) && !(isPlainKey(view, event) && run(event.key))) return
    event.preventDefault()
    event.stopPropagation()
  })
}
