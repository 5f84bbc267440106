import type {CodeEditorSnapshot} from "../../../editor/code/editor"

const CODE_STATE_CACHE_ENTRIES = 6
export const CODE_STATE_CACHE_CHARACTERS = 4 * 1024 * 1024

interface SavedState {
  text: string
  snapshot: CodeEditorSnapshot
}

/** How the code files that were closed last were left: selection, undo history and scroll position. */
export class CodeEditorStateCache {
  /** The one left last stands last. */
  private readonly states = new Map<string, SavedState>()

  save(path: string, state: SavedState) {
    this.states.delete(path)
    if (state.text.length > CODE_STATE_CACHE_CHARACTERS) return
    this.states.set(path, state)
    let characters = 0
    for (const {text} of this.states.values()) characters += text.length
    for (const [oldest, {text}] of this.states) {
      if (this.states.size <= CODE_STATE_CACHE_ENTRIES && characters <= CODE_STATE_CACHE_CHARACTERS) return
      this.states.delete(oldest)
      characters -= text.length
    }
  }

  /** The state of a file that still holds the same text. It is given once. */
  take(path: string, text: string): CodeEditorSnapshot | undefined {
    const state = this.states.get(path)
    this.states.delete(path)
    return state?.text === text ? state.snapshot : undefined
  }
}

export const codeEditorStateCache = new CodeEditorStateCache()
