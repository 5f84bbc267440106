import type {EditorContext} from "../context"

/** What the editing keys read of the editor, anew at every key. */
export type EditingContext = Pick<
  EditorContext,
  "mode" | "sourceRange" | "composing" | "dragging" | "syntaxOptions" | "isReadOnly"
>
