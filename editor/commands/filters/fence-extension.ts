import {EditorState} from "@codemirror/state"
import {extendFencesOnEdit} from "../fences/extend"
import type {EditingHost} from "../host"

/** Keeps a line typed or pasted into a block of code from closing the block. */
export const fenceExtensionFilter = (host: EditingHost) =>
  EditorState.transactionFilter.of(transaction =>
    host.mode === "visual" && !host.sourceRange ? extendFencesOnEdit(transaction) : transaction,
  )
