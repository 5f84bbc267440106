import {ChangeSet, type EditorState, type TransactionSpec} from "@codemirror/state"
import {parsedAtCaret} from "../keys/parsed-text"
import {replacing} from "./selection"

/**
 * What makes room for new text in the place of the selection: a letter that is typed over it shows which block stays for
 * that, and is deleted again.
 */
export function roomForText(state: EditorState): TransactionSpec {
  const typed = state.update(replacing(state, state.selection.main, "x"), {filter: false})
  const {head} = typed.newSelection.main
  const emptied = replacing(parsedAtCaret(typed.state), {from: head - 1, to: head})
  return {
    ...emptied,
    changes: typed.changes.compose(ChangeSet.of(emptied.changes!, typed.newDoc.length)),
  }
}
