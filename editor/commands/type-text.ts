import {EditorView} from "@codemirror/view"
import {withParsedText} from "./keys/parsed-text"
import {replacing} from "./replace/selection"

/**
 * Puts typed text where the caret or the selection is. The browser would do it in the page's elements, from which the
 * framework reads it back: there a widget or an empty line can stand for other text than the caret's.
 */
export function typeText({inputType, data}: InputEvent, view: EditorView): boolean {
  if (inputType !== "insertText" || !data || view.state.readOnly || view.composing) return false
  const typed = () => {
    const {state} = view
    const {main, ranges} = state.selection
    const isOne = !main.empty && ranges.length === 1
    const spec = isOne ? replacing(state, main, data) : state.replaceSelection(data)
    return state.update(spec, {userEvent: "input.type", scrollIntoView: true})
  }
  const {from, to} = view.state.selection.main
  const handlers = view.state.facet(EditorView.inputHandler)
  if (handlers.some(handle => handle(view, from, to, data, typed))) return true
  const dispatch = () => {
    view.dispatch(typed())
    return true
  }
  return from < to ? withParsedText(dispatch)(view) : dispatch()
}
