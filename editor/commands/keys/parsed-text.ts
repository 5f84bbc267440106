import {ensureSyntaxTree, forceParsing} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"

/**
 * How far beyond the caret the syntax tree should reach, and how many milliseconds a key waits for that.
 * What stands around the caret decides what the key does; further away only a long list is renumbered.
 */
const reaches = [
  {characters: 1_000, patience: 1_000},
  {characters: 100_000, patience: 25},
] as const

/** Makes the syntax tree reach as far as commands look. */
export function parseAtCaret(view: EditorView) {
  for (const {characters, patience} of reaches) {
    const end = Math.min(view.state.doc.length, view.state.selection.main.to + characters)
    // Asked even when the text was parsed: the state may not know the tree yet that was made for drawing.
    forceParsing(view, end, patience)
  }
}

/** The same for a state on the way to another: the text near its caret is read, however long that takes. */
export function parsedAtCaret(state: EditorState): EditorState {
  const [{characters, patience}] = reaches
  ensureSyntaxTree(state, Math.min(state.doc.length, state.selection.main.to + characters), patience)
  // A state keeps the tree that it began with.
  return state.update({filter: false}).state
}

/** Runs a command once the syntax tree reaches as far as the command looks. */
export const withParsedText =
  (command: (view: EditorView) => boolean) =>
  (view: EditorView): boolean => {
    parseAtCaret(view)
    return command(view)
  }
