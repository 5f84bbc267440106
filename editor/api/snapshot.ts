import type {EditorSelection, StateEffect} from "@codemirror/state"
import type {RawText} from "../syntax/raw-text"

const engine = "qz-cmeditor"
const format = 1

/** All that an editor needs to show a document again as it was left. Holds live objects: only for this page's memory. */
export interface EditorSnapshot {
  readonly engine: typeof engine
  readonly format: typeof format
  readonly documentId: string
  readonly revision: number
  readonly bindingRevision?: number
  /** The file's text. */
  readonly raw: string
  readonly state: {
    readonly text: RawText
    readonly selection: EditorSelection
    readonly hardBreaks: readonly number[]
    /** Brings the same lines back to the same place, however high the lines above them turn out to be. */
    readonly scroll: StateEffect<unknown>
  }
  readonly history: unknown
  readonly scrollTop: number
  readonly scrollLeft: number
}

export function createSnapshot(snapshot: Omit<EditorSnapshot, "engine" | "format" | "raw">): EditorSnapshot {
  return {
    ...snapshot,
    engine,
    format,
    get raw() {
      return snapshot.state.text.raw
    },
  }
}

export function validateSnapshot(snapshot: EditorSnapshot, documentId: string) {
  if (snapshot?.engine !== engine || snapshot.format !== format)
    throw new Error("Incompatible editor snapshot")
  if (snapshot.documentId !== documentId) throw new Error("Snapshot belongs to a different document")
}
