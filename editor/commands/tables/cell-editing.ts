import type {Extension} from "@codemirror/state"
import {type Command, keymap} from "@codemirror/view"
import type {Direction} from "../deletion/delete"
import {deleteWord} from "../deletion/within-line"
import {cellFilters} from "../filters"
import {isAtTextEdge} from "../keys/horizontal"

/** Deletes the word that shows beside the caret. Selections and line breaks are left to the framework. */
const deleteWordInCell =
  (direction: Direction): Command =>
  view =>
    view.state.selection.main.empty && !isAtTextEdge(view, direction) && deleteWord(direction)(view)

/** What typing and deleting does to the formats in a Markdown cell: the same as in the document. */
export const cellEditing: Extension = [
  cellFilters,
  keymap.of([
    {key: "Ctrl-Backspace", mac: "Alt-Backspace", run: deleteWordInCell(-1)},
    {key: "Ctrl-Delete", mac: "Alt-Delete", run: deleteWordInCell(1)},
  ]),
]
