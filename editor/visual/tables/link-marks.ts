import {EditorView} from "@codemirror/view"
import {linkStatusEffect} from "../../references"
import {markLinks} from "./cell-content"
import {tableExtension} from "./table-view"

/** The tables of each view. */
const shown = new WeakMap<EditorView, Set<() => void>>()

/** Marks the links in tables anew once it is known where they lead. */
export const tableLinkMarks = [
  tableExtension.of(({view, editor, body, signal}) => {
    const tables = shown.get(view) ?? new Set()
    shown.set(view, tables)
    const mark = () => markLinks(editor, body)
    tables.add(mark)
    signal.addEventListener("abort", () => tables.delete(mark))
  }),
  EditorView.updateListener.of(({view, transactions}) => {
    if (transactions.some(({effects}) => effects.some(effect => effect.is(linkStatusEffect))))
      for (const mark of shown.get(view) ?? []) mark()
  }),
]
