import type {EditorHost} from "../api/host"

/** What the editing keys read of the editor, anew at every key. */
export type EditingHost = Pick<
  EditorHost,
  "mode" | "sourceRange" | "composing" | "dragging" | "syntaxOptions" | "isReadOnly"
>
