/*
 * Keeps the selection and scroll positions of documents in one reactive record, keyed by
 * `pathKey(path)`. `set` stamps each entry with this editor's name and trims the record to its
 * limit, and `get` hands out only entries with that stamp. `saveState` and `loadState` carry the
 * whole record to and from a state file.
 */
import {defineStore} from "pinia"
import {ref} from "vue"
import {pathKey} from "../../../packages/core"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

export const MAX_VIEW_STATES = 200

/** Views of other editors can't be restored. */
const EDITOR_BACKEND = "codemirror"

/** How a document was last seen. */
export interface DocumentViewState {
  /** Fingerprint of the text that it belongs to. */
  contentDigest: string
  hasSelection: boolean
  selection: {anchor: number; head: number}
  /** Positions of the scroll containers, by selector. */
  scroll: Record<string, {top: number; left: number; [more: string]: unknown}>
  /** Milliseconds since the epoch. */
  updatedAt: number
  editorBackend?: string
}

/**
 * Fills in a missing flag: {anchor: 0, head: 0} gives false, {anchor: 5, head: 5} gives true.
 */
const withSelectionFlag = (state: DocumentViewState): DocumentViewState => ({
  ...state,
  hasSelection:
    typeof state.hasSelection === "boolean"
      ? state.hasSelection
      : Boolean(state.selection?.anchor || state.selection?.head),
})

/** Selection and scroll position of the documents that were open last. */
export const useDocumentViewStateStore = defineStore("document-view-state", () => {
  const states = ref<Record<string, DocumentViewState>>({})

  function get(path: string): DocumentViewState | undefined {
    const state = states.value[pathKey(path)]
    return state?.editorBackend === EDITOR_BACKEND ? state : undefined
  }

  function set(path: string, state: DocumentViewState) {
    states.value[pathKey(path)] = {...state, editorBackend: EDITOR_BACKEND}
    const entries = Object.entries(states.value)
    if (entries.length <= MAX_VIEW_STATES) return
    // Newest first, so the slice past the limit holds the oldest. An entry set with the oldest
    // `updatedAt` is itself dropped.
    entries.sort(([, a], [, b]) => b.updatedAt - a.updatedAt)
    for (const [key] of entries.slice(MAX_VIEW_STATES)) delete states.value[key]
  }

  function remove(path: string) {
    delete states.value[pathKey(path)]
  }

  async function saveState(file: JsonStateFile) {
    file.set("documentViewStates", states.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    const stored = Object.entries(file.get<Record<string, DocumentViewState>>("documentViewStates", {}))
    // Null entries must go first, as reading their flag would throw. Stored paths that share a key
    // merge, and the later one wins.
    states.value = Object.fromEntries(
      stored.filter(([, state]) => state).map(([path, state]) => [pathKey(path), withSelectionFlag(state)]),
    )
    return WorkspaceResult.SUCCESS
  }

  return {states, get, set, remove, saveState, loadState, dump() {}}
})
