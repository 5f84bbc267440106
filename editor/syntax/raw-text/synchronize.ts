import {type EditorState, Transaction} from "@codemirror/state"
import {textDifference} from "./difference"
import {RawText} from "./raw-text"
import {rawTextField, replaceRawText} from "./raw-text-field"

/**
 * The transaction that brings the document to a file's text: the smallest change, without an undo step, so that the
 * caret stays. Nothing when it is that text already.
 */
export function synchronization(state: EditorState, raw: string) {
  const shown = state.field(rawTextField)
  if (raw === shown.raw) return
  const text = RawText.read(raw)
  return {
    /** None where only line breaks are of another kind. */
    changes: textDifference(shown.text, text.text),
    effects: replaceRawText.of(text),
    annotations: Transaction.addToHistory.of(false),
    filter: false,
  }
}
