import {defineStore} from "pinia"
import {isRecord, pathKey} from "../../../packages/core"
import {flag, isNumber, text} from "../../services/state-files"
import {refOf, type Stored, storedIn} from "../stored-values"

const MAX_VIEW_STATES = 200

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

/** The record with numbers under these keys. */
const withNumbers = <Key extends string>(value: unknown, ...keys: Key[]) => {
  const record = isRecord(value) ? value : {}
  const numbers = keys.map(key => [key, isNumber(record[key]) ? record[key] : 0])
  return {...record, ...Object.fromEntries(numbers)} as Record<Key, number>
}

function checkState(stored: Record<string, unknown>): DocumentViewState {
  const selection = withNumbers(stored.selection, "anchor", "head")
  const scroll = Object.entries(isRecord(stored.scroll) ? stored.scroll : {})
  return {
    ...withNumbers(stored, "updatedAt"),
    contentDigest: text(stored.contentDigest, ""),
    hasSelection: flag(stored.hasSelection, Boolean(selection.anchor || selection.head)),
    selection,
    scroll: Object.fromEntries(
      scroll.map(([area, position]) => [area, withNumbers(position, "top", "left")]),
    ),
  }
}

/** Views by path key. */
const documentViewStates: Stored<Record<string, DocumentViewState>> = {
  initial: {},
  check(stored) {
    const entries = Object.entries(isRecord(stored) ? stored : {}).flatMap(([path, state]) =>
      isRecord(state) ? [[pathKey(path), checkState(state)]] : [],
    )
    return Object.fromEntries(entries)
  },
}

/** Selection and scroll position of the documents that were open last. */
export const useDocumentViewStateStore = defineStore("document-view-state", () => {
  const states = refOf(documentViewStates)

  function get(path: string): DocumentViewState | undefined {
    const state = states.value[pathKey(path)]
    return state?.editorBackend === EDITOR_BACKEND ? state : undefined
  }

  function set(path: string, state: DocumentViewState) {
    states.value[pathKey(path)] = {...state, editorBackend: EDITOR_BACKEND}
    const entries = Object.entries(states.value)
    if (entries.length <= MAX_VIEW_STATES) return
    entries.sort(([, a], [, b]) => b.updatedAt - a.updatedAt)
    for (const [key] of entries.slice(MAX_VIEW_STATES)) delete states.value[key]
  }

  function remove(path: string) {
    delete states.value[pathKey(path)]
  }

  return {
    states,
    get,
    set,
    remove,
    ...storedIn({documentViewStates}, {documentViewStates: states}),
  }
})
