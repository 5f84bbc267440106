import {type DocumentFacts, type DocumentState, isDocumentDirty} from "../../../packages/core"
import {follows} from "./state-order"

const MAX_STATES = 128

/** The newest state of every document that the window has heard of. */
export class DocumentStateTracker {
  readonly states = new Map<string, DocumentFacts>()

  accept({content: _, ...state}: DocumentState | (DocumentFacts & {content?: string})) {
    const known = this.states.get(state.documentId)
    if (!known || follows(state, known)) this.states.set(state.documentId, state)
  }

  /** The paths with unsaved changes. Forgets surplus documents that are neither unsaved nor open. */
  dirtyPaths(openPaths: Iterable<string>): Set<string> {
    const open = new Set(openPaths)
    const dirty = new Set<string>()
    for (const [id, state] of this.states) {
      const isWriter = state.writable !== false && state.writerId !== null
      if (isWriter && isDocumentDirty(state)) dirty.add(state.path)
      else if (this.states.size > MAX_STATES && !open.has(state.path)) this.states.delete(id)
    }
    return dirty
  }
}
