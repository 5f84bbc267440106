import type {EditorState, StateCommand, Transaction, TransactionSpec} from "@codemirror/state"
import {containerPrefixLength, enclosing, isLocked, type TextRange, visualModeFacet} from "../../syntax"
import {arranged} from "./arranged"
import {replaceText} from "./replace"

/** What puts text without line breaks, by default none, in the place of a stretch of the note. */
export function replacing(state: EditorState, range: TextRange, insert = ""): TransactionSpec {
  const {changes, caret} = replaceText(state, range, insert)
  return {changes, selection: {anchor: caret}, scrollIntoView: true, annotations: arranged.of(true)}
}

/** Lets a command that needs a caret act on what is left when the selection is deleted, as one change. */
export const replacingSelection =
  (command: StateCommand): StateCommand =>
  target => {
    const {state} = target
    const {main} = state.selection
    if (main.empty || isLocked(state)) return command(target)
    const isVisual = state.facet(visualModeFacet)
    const deletion = state.update(isVisual ? replacing(state, main) : state.replaceSelection(""))
    // Where nothing is left, that is the new line: a further one would leave the list or quote.
    // In a table's row there is no place for any.
    const {head} = deletion.newSelection.main
    const line = deletion.newDoc.lineAt(head)
    const isDone =
      containerPrefixLength(line.text) === line.length || enclosing(deletion.state, head, -1, "Table")
    if (isVisual && isDone) {
      target.dispatch(state.update(replacing(state, main), {userEvent: "input"}))
      return true
    }
    let result: Transaction | undefined
    const handled = command({state: deletion.state, dispatch: transaction => (result = transaction)})
    if (!handled || !result) return false
    target.dispatch(
      state.update({
        changes: deletion.changes.compose(result.changes),
        selection: result.newSelection,
        effects: result.effects,
        scrollIntoView: true,
        annotations: arranged.of(true),
        userEvent: "input",
      }),
    )
    return true
  }
