import type {Extension} from "@codemirror/state"
import {type Command, keymap, ViewPlugin} from "@codemirror/view"
import {composedPhrases} from "../composed-phrase"
import {ComposedText} from "../composed-text"
import type {Direction} from "../deletion/delete"
import {deleteWord} from "../deletion/within-line"
import {cellFilters} from "../filters"
import {isAtTextEdge} from "../keys/horizontal"
import {wordMoves} from "../keys/words"

/** Deletes the word that shows beside the caret. Selections and line breaks are left to the framework. */
const deleteWordInCell =
  (direction: Direction): Command =>
  view =>
    view.state.selection.main.empty && !isAtTextEdge(view, direction) && deleteWord(direction)(view)

const composedText = ViewPlugin.define(view => ({destroy: new ComposedText().follow(view)}))

/** What typing, composing, deleting and the keys for words do in a Markdown cell: the same as in the document. */
export const cellEditing: Extension = [
  cellFilters,
  composedPhrases,
  composedText,
  keymap.of([
    ...wordMoves,
    {key: "Ctrl-Backspace", mac: "Alt-Backspace", run: deleteWordInCell(-1)},
    {key: "Ctrl-Delete", mac: "Alt-Delete", run: deleteWordInCell(1)},
  ]),
]
