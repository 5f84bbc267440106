import {keyboardOf} from "../../editor/keyboard"
import {codedError, type DocumentState} from "../../packages/core"
import {pageSlot} from "./bridge"

/** A stretch of a file's text. */
export interface TextLocation {
  path: string
  /** Offsets into the text as it is. */
  start: number
  end: number
  /** Offsets into what an editor holds of it: line feeds only, no byte order mark. */
  normalizedStart: number
  normalizedEnd: number
  line?: number
  /** Set when it was found in the text of an unsaved document. */
  documentId?: string
  revision?: number
}

/** Shows the stretch and answers true, or answers false when it doesn't show that text. */
type TextNavigator = (location: TextLocation) => boolean | Promise<boolean>

const navigators = pageSlot("folivant.text-navigation.v1", () => new Set<TextNavigator>())

export function registerTextNavigator(navigator: TextNavigator): () => void {
  navigators.add(navigator)
  return () => {
    navigators.delete(navigator)
  }
}

interface Entering {
  /**
   * Opens the document where it isn't open. Answers false when there is none.
   * @param signal aborted when the user has turned elsewhere
   */
  open?: (signal: AbortSignal) => Promise<unknown>
  /** What the user has typed to get there, as the text's first letters, or a key that changes it. */
  typed?: string | KeyboardEvent
}

/**
 * Opens a document to write in it: its text gets the keyboard as soon as it shows, unless the user has gone
 * elsewhere by then.
 * @returns whether there is such a document
 */
export async function enterText(path: string, {open, typed = ""}: Entering = {}): Promise<boolean> {
  const keyboard = keyboardOf(document)
  const signal = keyboard.ask(path, typed)
  try {
    const isThere = (await open?.(signal)) !== false
    if (!isThere) keyboard.refuse()
    return isThere
  } catch (error) {
    keyboard.refuse()
    throw error
  }
}

interface OpenDocument {
  state: Pick<DocumentState, "documentId" | "revision">
  dirty: boolean
}

/** Fails when a location was found in another text than the one that the document has now. */
export function assertCurrent({documentId, revision}: TextLocation, {state, dirty}: OpenDocument) {
  const isStale = documentId ? documentId !== state.documentId || revision !== state.revision : dirty
  if (isStale) throw codedError("SEARCH_RESULT_STALE", "SEARCH_RESULT_STALE")
}

const isRange = (start: number, end: number) =>
  Number.isInteger(start) && Number.isInteger(end) && start >= 0 && end >= start

/** Asks the navigators in turn until one shows the stretch. */
export async function revealTextLocation(location: TextLocation): Promise<boolean> {
  const {start, end, normalizedStart, normalizedEnd} = location
  if (!isRange(start, end) || !isRange(normalizedStart, normalizedEnd)) return false
  for (const navigator of [...navigators]) if (await navigator(location)) return true
  return false
}
