import {randomUUID} from "node:crypto"
import {resolve} from "node:path"
import {ChunkedText, type DocumentState, toFilePath} from "../../packages/core"
import {keyOf} from "../file-place"

/** One open document. */
export interface DocumentSession {
  /** The document's state but for its text. */
  state: Omit<DocumentState, "content">
  text: ChunkedText
  /** The file's text as the session last read or wrote it. */
  disk: ChunkedText
  /** Another text that was found on disk while edits were unsaved, or where the file had been missing. */
  external?: ChunkedText
  /** Texts that gave way to the file's newer one since the last edit; an edit of one may still be on its way. */
  replaced: {revision: number; text: ChunkedText}[]
  /** Names the file's place, whatever links lead there. */
  key: string
  /** Device and inode; none while there is no file. */
  identity?: string
  viewers: Set<number>
  /** For each window the opens that it has not released yet. */
  references: Map<number, number>
  /** The latest edits by operation id, to recognise repeated ones. */
  operations: Map<string, {input: string; revision: number}>
  /** Saves that wait or run. */
  saves: Set<Promise<unknown>>
}

/** Some programs write a file in several steps, each of which is seen. */
const mostReplaced = 8

/**
 * A document that no window has yet.
 * @param disk the file's text; none when there is no file
 */
export function createSession(path: string, disk?: ChunkedText): DocumentSession {
  const text = disk ?? ChunkedText.of("")
  return {
    state: {
      documentId: randomUUID(),
      path: toFilePath(resolve(path)),
      pathEpoch: 0,
      revision: 0,
      persistedRevision: 0,
      resourceState: "present",
      ...(!disk && {pendingCreation: true as const}),
      ...(text.isLossy && {isLossy: true as const}),
      writerId: null,
      leaseEpoch: 0,
      frozen: false,
    },
    text,
    disk: text,
    replaced: [],
    key: keyOf(path),
    viewers: new Set(),
    references: new Map(),
    operations: new Map(),
    saves: new Set(),
  }
}

/** A copy, as windows get it. The text is put together only when somebody reads it. */
export const stateOf = ({state, text}: DocumentSession, extra?: Partial<DocumentState>): DocumentState => ({
  ...state,
  ...extra,
  get content() {
    return text.toString()
  },
})

/** The state as a window gets it. */
export const withRight = <State extends Pick<DocumentState, "writerId" | "isLossy">>(
  state: State,
  {id}: {id: number},
) => ({...state, writable: state.writerId === id && !state.isLossy})

export const hasUnsavedEdits = ({state}: DocumentSession) => state.revision !== state.persistedRevision

/** Text that the host holds for nobody: its window is gone. */
export const isDraft = ({state, viewers}: DocumentSession) => viewers.size === 0 && state.writerId === null

/** Whether a page has the document open. Without one, nobody but the host can save it. */
export const isOpen = ({references}: DocumentSession) => [...references.values()].some(count => count > 0)

/** The document has the file's text from now on. */
export function takeDisk(session: DocumentSession, text: ChunkedText) {
  session.disk = session.text = text
  session.external = undefined
  if (text.isLossy) session.state.isLossy = true
  else delete session.state.isLossy
}

/** Takes over what the file holds: into the document when nothing is unsaved, else beside it as a conflict. */
export function followDisk(
  session: DocumentSession,
  text: ChunkedText,
): "unchanged" | "adopted" | "conflict" {
  const {state} = session
  if (text.equals(session.text)) {
    // What was to be saved is there, whoever has written it.
    session.disk = session.text
    state.persistedRevision = state.revision
  }
  if (text.equals(session.disk)) {
    session.external = undefined
    state.resourceState = "present"
    return "unchanged"
  }
  // Edits that were taken back leave nothing to lose.
  if (hasUnsavedEdits(session) && !session.text.equals(session.disk)) {
    session.external = text
    state.resourceState = "conflict"
    return "conflict"
  }
  session.replaced = [
    ...session.replaced.slice(1 - mostReplaced),
    {revision: state.revision, text: session.text},
  ]
  takeDisk(session, text)
  state.persistedRevision = ++state.revision
  state.resourceState = "present"
  return "adopted"
}
