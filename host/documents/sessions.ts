import {
  type ChunkedText,
  type DocumentState,
  failure,
  isAtOrBelow,
  type SentDocumentState,
} from "../../packages/core"
import {keyOf} from "../file-place"
import {type DocumentSession, followDisk, stateOf} from "./session"

/** Delivers a document's new state to windows. */
export type NotifyViewers = (state: SentDocumentState, windowIds: number[]) => void

/** The open documents by their ids. */
export class DocumentSessions {
  private readonly sessions = new Map<string, DocumentSession>()
  /** Hear of every change of a document, whoever made it. */
  readonly observers = new Set<() => void>()

  constructor(private readonly notify: NotifyViewers) {}

  all() {
    return [...this.sessions.values()]
  }

  add(session: DocumentSession) {
    this.sessions.set(session.state.documentId, session)
  }

  remove({state}: DocumentSession) {
    this.sessions.delete(state.documentId)
    this.tellObservers()
  }

  private tellObservers() {
    for (const observer of this.observers) observer()
  }

  has(session: DocumentSession) {
    return this.sessions.get(session.state.documentId) === session
  }

  /** Throws unless the window views the document and, if asked for, may edit it. */
  get(documentId: string, windowId: number, mustWrite: boolean): DocumentSession {
    const session = this.sessions.get(documentId)
    if (!session) throw failure("sessionClosed")
    if (!session.viewers.has(windowId) || (mustWrite && session.state.writerId !== windowId))
      throw failure("readOnlyHere")
    return session
  }

  writtenBy(windowId: number) {
    return this.all().filter(({state}) => state.writerId === windowId)
  }

  /**
   * The documents at a path or in the folder there.
   * @param place the same without links, but for one at the path itself
   */
  within(path: string, place: string) {
    const [ownKey, placeKey] = [keyOf(path), keyOf(place)]
    return this.all().filter(
      ({key, state}) => isAtOrBelow(key, placeKey) || isAtOrBelow(keyOf(state.path), ownKey),
    )
  }

  /**
   * The document's file holds this text: takes it over and tells the windows.
   * Answers what became of it, or undefined for a conflict that is known.
   */
  follow(session: DocumentSession, text: ChunkedText) {
    const {state, external} = session
    const {resourceState, persistedRevision} = state
    delete state.pendingCreation
    delete state.discardedMissingRevision
    const outcome = followDisk(session, text)
    const isSaved = state.persistedRevision !== persistedRevision
    if (outcome === "conflict" && resourceState === "conflict" && external?.equals(text)) return undefined
    if (outcome === "adopted") this.publish(session)
    else if (outcome === "conflict" || resourceState !== "present" || isSaved) this.publishFacts(session)
    return outcome
  }

  /** Tells the windows that facts about the document have changed, but not its text. */
  publishFacts({state, viewers}: DocumentSession) {
    state.stateVersion = (state.stateVersion ?? 0) + 1
    this.tellObservers()
    if (viewers.size) this.notify({...state}, [...viewers])
  }

  /** Tells the windows of a change. `extra` goes with this notice only. */
  publish(
    session: DocumentSession,
    extra: Pick<DocumentState, "operationId" | "previousPath"> = {},
    excludedWindowId?: number,
  ) {
    const {state, viewers} = session
    state.stateVersion = (state.stateVersion ?? 0) + 1
    this.tellObservers()
    const receivers = [...viewers].filter(windowId => windowId !== excludedWindowId)
    if (receivers.length) this.notify(stateOf(session, extra), receivers)
  }
}
