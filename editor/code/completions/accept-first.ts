import {acceptCompletion, setSelectedCompletion} from "@codemirror/autocomplete"
import type {EditorView} from "@codemirror/view"
import {hasChosenCompletion, isCompleting} from "../../commands"

/** Takes the completion that the user has gone to, or else the first. */
export function acceptFirst(view: EditorView): boolean {
  if (isCompleting(view.state) && !hasChosenCompletion(view.state))
    view.dispatch({effects: setSelectedCompletion(0)})
  return acceptCompletion(view)
}
