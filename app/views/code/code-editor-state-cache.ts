import {type CodeEditorPlace, type CodeEditorSnapshot, placeOf} from "../../../editor/code/editor"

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
  /** Of texts that are too long to be kept, such as logs. */
  private readonly places = new Map<string, CodeEditorPlace>()

  save(path: string, state: SavedState) {
    this.states.delete(path)
    this.places.delete(path)
    if (state.text.length > CODE_STATE_CACHE_CHARACTERS) {
      this.places.set(path, placeOf(state.snapshot))
      return
    }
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

  /** Where a long text was left. */
  placeIn = (path: string) => this.places.get(path)
}

export const codeEditorStateCache = new CodeEditorStateCache()
