import type {EditorView} from "@codemirror/view"

/**
 * Puts typed text in the place of what is selected. The browser would do it in the page's elements: it tears tables and
 * takes out of a joined line what widgets stand for.
 */
export function typeOverSelection({inputType, data}: InputEvent, view: EditorView): boolean {
  const {state} = view
  if (inputType !== "insertText" || !data || state.readOnly || state.selection.main.empty) return false
  view.dispatch(state.replaceSelection(data), {userEvent: "input.type", scrollIntoView: true})
  return true
}
