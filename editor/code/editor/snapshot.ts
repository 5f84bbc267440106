import type {EditorState, StateEffect} from "@codemirror/state"

const engine = "qz-code-editor"

/** How a code file was left. Holds live objects: only for this page's memory. */
export interface CodeEditorSnapshot {
  readonly engine: typeof engine
  readonly state: EditorState
  readonly fileName: string
  readonly language: string
  readonly top: number
  readonly left: number
  /** Brings the same lines back to the same place. */
  readonly scroll: StateEffect<unknown>
}

/** Where a code file was left, without its text. */
export interface CodeEditorPlace {
  readonly caret: number
  readonly scroll: StateEffect<unknown>
}

export const placeOf = ({state, scroll}: CodeEditorSnapshot): CodeEditorPlace => ({
  caret: state.selection.main.head,
  scroll,
})

export const createCodeSnapshot = (snapshot: Omit<CodeEditorSnapshot, "engine">): CodeEditorSnapshot => ({
  engine,
  ...snapshot,
})

export function assertSameFile(snapshot: CodeEditorSnapshot, fileName: string) {
  if (snapshot?.engine !== engine || snapshot.fileName !== fileName)
    throw new Error("Code editor snapshot belongs to another file")
}
