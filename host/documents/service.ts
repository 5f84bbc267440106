import {access} from "node:fs/promises"
import {dirname, resolve} from "node:path"
import {
  codedError,
  type DocumentState,
  type EditRequest,
  failure,
  isDocumentDirty,
  type SaveResult,
  type SentDocumentState,
  toFilePath,
  unlessMissing,
} from "../../packages/core"
import {examineFile, identifyFile, identityOf, keyOf, realPath} from "../file-place"
import {isDoneWithin} from "../patience"
import {readWhole} from "../read-file"
import type {StateFile} from "../state-file"
import {DocumentFiles} from "./document-files"
import {applyEdit, staleEdit} from "./edits"
import {FileWatches} from "./file-watches"
import {KeptDrafts} from "./kept-drafts"
import {writeExistingDocument} from "./safe-write"
import {DocumentSaver, type ReplaceText, type SaveOptions} from "./saver"
import {
  createSession,
  type DocumentSession,
  followDisk,
  hasUnsavedEdits,
  isDraft,
  isOpen,
  stateOf,
  takeDisk,
} from "./session"
import {DocumentSessions, type NotifyViewers} from "./sessions"
import {readText, textOf} from "./text-file"
import type {WriteCoordinator} from "./write-coordinator"

interface ReleaseOptions {
  discard?: boolean
  /** Keep unsaved text in the host, for the next window that opens the path. */
  keepUnsaved?: boolean
}

/**
 * Holds the authoritative text of every open document. Each window that opens a path has a document of its
 * own; they learn of each other's changes through the file. Every method answers copies of states.
 */
export class DocumentService {
  private readonly sessions: DocumentSessions
  private readonly saver: DocumentSaver
  private readonly files: DocumentFiles
  /** Windows that are about to go: they can neither open nor edit. */
  private readonly sealedOwners = new Set<number>()
  /** Windows whose documents take no edits for the moment; those that they open meanwhile neither. */
  private readonly frozenOwners = new Set<number>()

  constructor(
    private readonly coordinator: WriteCoordinator,
    notify: NotifyViewers = () => {},
    write: ReplaceText = writeExistingDocument,
  ) {
    this.sessions = new DocumentSessions(notify)
    this.saver = new DocumentSaver(this.sessions, coordinator, write)
    this.files = new DocumentFiles(
      this.sessions,
      coordinator,
      id => this.sealedOwners.has(id),
      sessions => this.followOwners(sessions),
    )
  }

  /** The observer is called after every change of a document, whichever window made it. */
  observe(observer: () => void) {
    this.sessions.observers.add(observer)
  }

  // ------------------------------------------------------------------------------------ opening, reading

  /** Opens a path; a window that has it open already gets the same document again. */
  async open(path: string, windowId: number, {createOnSave = false} = {}): Promise<DocumentState> {
    this.assertNotSealed(windowId)
    const place = await realPath(path)
    const file = await examineFile(place)
    if (file && !file.isFile()) throw codedError("ENOTFILE", "Document is not a regular file")
    const lock = file ? [place, `identity:${identityOf(file)}`] : [place]

    return this.coordinator.exclusive(lock, async () => {
      this.assertNotSealed(windowId)
      await this.coordinator.assertAvailable(place)
      const open = await this.findReusable(path, windowId)
      const hasNewText = open && (await this.reread(open))
      const session = open ?? (await this.readSession(path, createOnSave))
      this.assertNotSealed(windowId)
      const isOpenHere = session.viewers.has(windowId)
      // A draft belongs to the path by which it is found.
      if (!session.viewers.size) session.state.path = toFilePath(resolve(path))
      this.join(session, windowId)
      // A window that opens the document now learns of it by the answer.
      if (hasNewText || !isOpenHere) this.sessions.publish(session, {}, isOpenHere ? undefined : windowId)
      else this.sessions.publishFacts(session)
      return stateOf(session)
    })
  }

  /** The text at a path, as this window has it: an open document's own, else the file's. */
  async read(path: string, windowId: number): Promise<string> {
    const session = await this.findSession(path, ({viewers}) => viewers.has(windowId))
    return session ? session.text.toString() : (await readWhole(path)).toString()
  }

  versions(documentId: string, windowId: number) {
    const {external, disk, text} = this.sessions.get(documentId, windowId, false)
    return {disk: (external ?? disk).toString(), current: text.toString()}
  }

  /** The documents that a window views, or all. */
  list(windowId?: number): DocumentState[] {
    const sessions = this.sessions.all()
    return (windowId === undefined ? sessions : sessions.filter(({viewers}) => viewers.has(windowId))).map(
      session => stateOf(session),
    )
  }

  // ------------------------------------------------------------------------------------ editing, saving

  /** Applies an edit request once, however often it arrives. */
  edit(request: EditRequest, windowId: number): DocumentState {
    return stateOf(this.applyEdit(request, windowId))
  }

  /** Like `edit`; the answer has no text when the request's own batches produced the newest one. */
  patch(request: EditRequest, windowId: number): SentDocumentState {
    const session = this.applyEdit(request, windowId)
    const isNewest = session.operations.get(request.operationId)?.revision === session.state.revision
    return isNewest ? {...session.state} : stateOf(session)
  }

  async save(
    documentId: string,
    windowId: number,
    options: SaveOptions = {},
  ): Promise<SaveResult<SentDocumentState>> {
    return this.saver.save(this.sessions.get(documentId, windowId, true), options)
  }

  /** Saves what vanished pages and windows left. What can't be saved stays for the next page that opens it. */
  async saveAbandoned() {
    const abandoned = this.sessions.all().filter(session => hasUnsavedEdits(session) && !isOpen(session))
    await Promise.all(
      abandoned.map(async session => {
        await this.saver.save(session, {})
        if (isDocumentDirty(session.state) || isOpen(session)) return
        for (const windowId of session.viewers) this.leave(session, windowId, false)
      }),
    )
  }

  /**
   * Writes the document to another file and goes on there. Its window must have prepared it.
   * @param mayReplace the user has agreed to lose the file at the path; else one there makes it fail
   */
  async saveAs(
    documentId: string,
    windowId: number,
    path: string,
    mayReplace = false,
  ): Promise<DocumentState> {
    const session = this.sessions.get(documentId, windowId, true)
    if (!session.state.frozen) throw new Error("Prepare document before Save As")
    return this.saver.saveAs(session, path, mayReplace)
  }

  /** Goes back to the text on disk. Waits a while for a running save, whose text is the newer one on disk. */
  async discard(documentId: string, windowId: number) {
    const session = this.sessions.get(documentId, windowId, true)
    while (session.saves.size && (await isDoneWithin(5000, Promise.allSettled(session.saves)))) {}
    const {state} = this.sessions.get(documentId, windowId, true)
    takeDisk(session, session.external ?? session.disk)
    session.replaced = []
    state.persistedRevision = ++state.revision
    if (state.resourceState === "missing") state.discardedMissingRevision = state.revision
    else {
      state.resourceState = "present"
      delete state.discardedMissingRevision
    }
    session.operations.clear()
    this.sessions.publish(session)
  }

  // ------------------------------------------------------------------------------------ windows and their rights

  /** Gives back one opening of the document; the last one closes it. */
  async release(documentId: string, windowId: number, {discard, keepUnsaved}: ReleaseOptions = {}) {
    const session = this.sessions.get(documentId, windowId, false)
    const isWriter = session.state.writerId === windowId
    if (isWriter && hasUnsavedEdits(session) && !discard && !keepUnsaved)
      throw new Error("Unsaved document cannot be released")
    if (discard && isWriter) await this.discard(documentId, windowId)
    const references = session.references.get(windowId) ?? 0
    if (references > 1) session.references.set(windowId, references - 1)
    else if (keepUnsaved && isWriter && hasUnsavedEdits(session)) session.references.set(windowId, 0)
    else this.leave(session, windowId, hasUnsavedEdits(session))
  }

  /** The window is gone. Its unsaved texts stay as drafts that the next opening of their paths takes over. */
  disconnect(windowId: number) {
    this.sealedOwners.delete(windowId)
    this.frozenOwners.delete(windowId)
    for (const session of this.sessions.all())
      if (session.viewers.has(windowId)) this.leave(session, windowId, isDocumentDirty(session.state))
  }

  /** The window's page is gone, not the window: it keeps its unsaved texts and no openings. */
  forgetPage(windowId: number) {
    for (const session of this.sessions.all()) {
      if (!session.viewers.has(windowId)) continue
      if (session.state.writerId === windowId && isDocumentDirty(session.state))
        session.references.set(windowId, 0)
      else this.leave(session, windowId, false)
    }
  }

  /** Stops or allows edits of every document that the window writes. */
  freeze(windowId: number, isFrozen: boolean) {
    if (!isFrozen && this.sealedOwners.has(windowId)) return
    if (isFrozen) this.frozenOwners.add(windowId)
    else this.frozenOwners.delete(windowId)
    this.followOwners(this.sessions.writtenBy(windowId))
  }

  /** Documents take edits when their window does, but not before their files are where they should be. */
  private followOwners(sessions: DocumentSession[]) {
    for (const session of sessions) {
      const {state} = session
      const isFrozen = state.writerId !== null && this.frozenOwners.has(state.writerId)
      if (state.frozen === isFrozen || (!isFrozen && this.files.isChanging(session))) continue
      state.frozen = isFrozen
      this.sessions.publishFacts(session)
    }
  }

  /** After a successful preparation: nothing of this window can change any more. */
  seal(windowId: number) {
    const isReady = (session: DocumentSession) => session.state.frozen && !hasUnsavedEdits(session)
    if (!this.sessions.writtenBy(windowId).every(isReady)) throw failure("changedAfterPreparation")
    this.sealedOwners.add(windowId)
  }

  unseal(windowId: number) {
    this.sealedOwners.delete(windowId)
  }

  /** Makes the window the writer. The earlier one must have prepared the document. */
  takeOver(documentId: string, windowId: number): DocumentState {
    this.assertNotSealed(windowId)
    const session = this.sessions.get(documentId, windowId, false)
    const {state} = session
    if (state.writerId !== null && this.sealedOwners.has(state.writerId))
      throw new Error("Previous writer is closing")
    if (state.writerId !== null && state.writerId !== windowId && !state.frozen)
      throw new Error("Prepare previous writer before ownership transfer")
    state.writerId = windowId
    state.leaseEpoch++
    state.frozen = false
    this.sessions.publish(session)
    return stateOf(session)
  }

  /**
   * Makes a window, or the host itself, the owner of the drafts that vanished windows left. Answers them.
   * @param paths only those at these paths and in these folders
   */
  async adoptDrafts(ownerId: number, paths?: string[]): Promise<DocumentState[]> {
    const isMeant = await this.testWithin(paths)
    const drafts = this.sessions.all().filter(session => isDraft(session) && isMeant(session.state))
    await Promise.allSettled(drafts.flatMap(({saves}) => [...saves]))
    const unsaved = drafts.filter(session => this.sessions.has(session) && isDraft(session))
    for (const session of unsaved) this.join(session, ownerId)
    return unsaved.map(session => stateOf(session))
  }

  // ------------------------------------------------------------------------------------ files

  /** Open documents follow their files from now on, whoever changes those. */
  followFiles() {
    new FileWatches(this.sessions, path => this.files.refresh(path, {mayReturn: true})).start()
  }

  /** Text that stays unsaved has a copy on disk from now on, in case the host is ended by force. */
  keepDrafts(list: StateFile) {
    return new KeptDrafts(list, this.sessions)
  }

  readonly managed: DocumentFiles["managed"] = path => this.files.managed(path)
  readonly within: DocumentFiles["within"] = paths => this.files.within(paths)
  readonly testWithin: DocumentFiles["testWithin"] = paths => this.files.testWithin(paths)
  readonly refresh: DocumentFiles["refresh"] = (path, options) => this.files.refresh(path, options)
  readonly deleteResource: DocumentFiles["deleteResource"] = (path, operation) =>
    this.files.deleteResource(path, operation)
  readonly relocate: DocumentFiles["relocate"] = (from, to, operation) =>
    this.files.relocate(from, to, operation)

  // ------------------------------------------------------------------------------------ inside

  private assertNotSealed(windowId: number) {
    if (this.sealedOwners.has(windowId)) throw new Error("Window is closing")
  }

  /** This window's own document of a file, else a draft that belongs to nobody. */
  private async findReusable(path: string, windowId: number) {
    return (
      (await this.findSession(path, ({viewers}) => viewers.has(windowId))) ??
      (await this.findSession(path, isDraft))
    )
  }

  private async findSession(path: string, isCandidate: (session: DocumentSession) => boolean) {
    const sessions = this.sessions.all().filter(isCandidate)
    const named = sessions.find(({state}) => keyOf(state.path) === keyOf(path))
    if (named) return named
    const [file, ...files] = await Promise.all(
      [path, ...sessions.map(({state}) => state.path)].map(identifyFile),
    )
    return sessions[files.indexOf(file!)]
  }

  private async readSession(path: string, mayBeMissing: boolean): Promise<DocumentSession> {
    const bytes = await readWhole(path).catch(async error => {
      if (!mayBeMissing) throw error
      await access(dirname(path))
      return unlessMissing(error)
    })
    const file = await examineFile(path)
    const session = createSession(path, bytes && textOf(bytes))
    session.key = keyOf(await realPath(path))
    session.identity = file && identityOf(file)
    return session
  }

  /** Brings an open document up to its file before it is opened again. Answers whether its text has changed. */
  private async reread(session: DocumentSession) {
    const {state} = session
    session.key = keyOf(await realPath(state.path))
    const file = await examineFile(state.path)
    if (!file) {
      if (!state.pendingCreation) state.resourceState = "missing"
      return false
    }
    const text = await readText(state.path, session.disk)
    session.identity = identityOf(file)
    delete state.pendingCreation
    delete state.discardedMissingRevision
    return followDisk(session, text) === "adopted"
  }

  private join(session: DocumentSession, windowId: number) {
    const {state, viewers, references} = session
    this.sessions.add(session)
    viewers.add(windowId)
    references.set(windowId, (references.get(windowId) ?? 0) + 1)
    if (state.writerId !== null) return
    state.writerId = windowId
    state.frozen = this.frozenOwners.has(windowId)
    state.leaseEpoch++
  }

  /** @param keep keeps the text for the next opening of its path when no other window has it */
  private leave(session: DocumentSession, windowId: number, keep: boolean) {
    const {state, viewers, references} = session
    references.delete(windowId)
    if (state.writerId === windowId) {
      state.writerId = null
      state.frozen = false
      state.leaseEpoch++
    }
    // The window itself hears of it, too: else it would go on counting the document among its unsaved ones.
    this.sessions.publishFacts(session)
    viewers.delete(windowId)
    if (!viewers.size && !keep) this.sessions.remove(session)
  }

  private applyEdit(request: EditRequest, windowId: number) {
    const session = this.sessions.get(request.documentId, windowId, true)
    const {state} = session
    if (state.isLossy) throw new Error("The file is not UTF-8 text and stays as it is")
    const isClosed = state.frozen || this.sealedOwners.has(windowId) || this.files.isChanging(session)
    if (isClosed || request.pathEpoch !== state.pathEpoch || request.leaseEpoch !== state.leaseEpoch)
      throw staleEdit()
    if (applyEdit(session, request)) {
      // The sender of batches has their text already.
      const {operationId} = request
      this.sessions.publish(session, {operationId}, "batches" in request ? windowId : undefined)
    }
    return session
  }
}
