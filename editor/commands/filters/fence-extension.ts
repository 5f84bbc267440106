import {EditorState} from "@codemirror/state"
import type {EditingContext} from "../context"
import {extendFencesOnEdit} from "../fences/extend"

/** Keeps a line typed or pasted into a block of code from closing the block. */
export const fenceExtensionFilter = (editor: EditingContext) =>
  EditorState.transactionFilter.of(transaction =>
    editor.mode === "visual" && !editor.sourceRange ? extendFencesOnEdit(transaction) : transaction,
  )
