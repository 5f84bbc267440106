import {forceParsing, syntaxTreeAvailable} from "@codemirror/language"
import type {EditorView} from "@codemirror/view"

/** How far beyond the caret the rules may have to look, for example to renumber a list. */
const reach = 100_000

/** The most that a key waits for the parser. */
const patience = 30

/** Runs a command once the syntax tree reaches as far as the command may look. */
export const withParsedText =
  (command: (view: EditorView) => boolean) =>
  (view: EditorView): boolean => {
    const end = Math.min(view.state.doc.length, view.state.selection.main.to + reach)
    if (!syntaxTreeAvailable(view.state, end)) forceParsing(view, end, patience)
    return command(view)
  }
