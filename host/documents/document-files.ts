import {join, relative, resolve} from "node:path"
import {
  type ChunkedText,
  type DocumentState,
  hasCode,
  isAtOrBelow,
  isMissing,
  toFilePath,
} from "../../packages/core"
import {examineFile, identifyFile, identityOf, keyOf, ownPath, pathLike, realPath} from "../file-place"
import {logErrorEvent, logEvent} from "../logging"
import {type DocumentSession, hasUnsavedEdits, stateOf} from "./session"
import type {DocumentSessions} from "./sessions"
import {readFinishedText} from "./text-file"
import type {WriteCoordinator} from "./write-coordinator"

/** Milliseconds for which sync programs and version control may take a file away before it counts as missing. */
const ABSENCE_MS = 1500

/** Keeps open documents and their files together when files change, move or disappear. */
export class DocumentFiles {
  /** Documents whose file is being deleted or moved. */
  private readonly mutating = new Set<DocumentSession>()

  /** @param onChanged the documents' files have been deleted or moved, or stay as they are */
  constructor(
    private readonly sessions: DocumentSessions,
    private readonly coordinator: WriteCoordinator,
    private readonly isSealed: (windowId: number) => boolean,
    private readonly onChanged: (sessions: DocumentSession[]) => void,
  ) {}

  /** Whether the document's file is being deleted or moved: it takes no edits then. */
  isChanging(session: DocumentSession) {
    return this.mutating.has(session)
  }

  /** Whether an open document, or a folder that holds one, is at the path, under whatever name. */
  async managed(path: string): Promise<boolean> {
    try {
      const target = await realPath(path)
      if (this.sessions.within(path, target).length) return true
      const open = this.sessions.all().map(({state}) => state.path)
      const [file, ...files] = await Promise.all([target, ...open].map(identifyFile))
      return files.includes(file!)
    } catch {
      return false
    }
  }

  /** The open documents at the paths and in the folders there, by whatever path their windows know them. */
  async within(paths: string[]): Promise<DocumentState[]> {
    const places = await Promise.all(paths.map(ownPath))
    const found = paths.flatMap((path, index) => this.sessions.within(path, places[index]!))
    return [...new Set(found)].map(session => stateOf(session))
  }

  /** Answers what tells whether a document is one of those `within` the paths; without any, each is. */
  async testWithin(paths?: string[]): Promise<(document: Pick<DocumentState, "documentId">) => boolean> {
    if (!paths) return () => true
    const ids = new Set((await this.within(paths)).map(({documentId}) => documentId))
    return ({documentId}) => ids.has(documentId)
  }

  /**
   * Another program may have changed something at the path or in the folder there. With `mayReturn`, files that are gone
   * get a while to come back.
   */
  async refresh(path: string, {mayReturn = false} = {}) {
    const sessions = this.sessions.within(path, await realPath(path))
    if (sessions.length) logEvent("info", "documents.external.seen", {count: sessions.length})
    for (const session of sessions) {
      try {
        await this.coordinator.write(session.key, () => this.follow(session, mayReturn))
      } catch (error) {
        if (!hasCode(error, "EDELETED") && !isMissing(error)) throw error
        this.markMissing(session)
      }
    }
  }

  /** Deletes a file or folder; the documents there become missing. Refused while one has unsaved edits. */
  async deleteResource<Result>(path: string, operation: () => Promise<Result>): Promise<Result> {
    const target = await ownPath(path)
    const sessions = this.sessions.within(path, target)
    return this.mutate(sessions, async () => {
      const result = await this.coordinator.remove(target, () => {
        this.assertMutation(sessions)
        return operation()
      })
      for (const session of sessions) this.markMissing(session)
      return result
    })
  }

  /** Moves a file or folder; the documents there follow. Refused while one has unsaved edits. */
  async relocate<Result>(from: string, to: string, operation: () => Promise<Result>): Promise<Result> {
    const [source, target] = await Promise.all([ownPath(from), ownPath(to)])
    const sessions = this.sessions.within(from, source)
    return this.mutate(sessions, () =>
      this.coordinator.exclusive([source, target], async () => {
        this.assertMutation(sessions)
        const places = await Promise.all(sessions.map(({state}) => realPath(state.path)))
        const result = await operation()
        for (const [index, session] of sessions.entries()) {
          const {state} = session
          const previousPath = state.path
          const isNamedSo = isAtOrBelow(keyOf(previousPath), keyOf(from))
          const path = isNamedSo
            ? join(resolve(to), relative(from, previousPath))
            : await pathLike(previousPath, join(target, relative(source, places[index]!)))
          state.path = toFilePath(path)
          session.key = keyOf(await realPath(path))
          const file = await examineFile(path) // another one on another drive
          if (file) session.identity = identityOf(file)
          state.pathEpoch++
          this.sessions.publish(session, {previousPath})
        }
        return result
      }),
    )
  }

  private async follow(session: DocumentSession, mayReturn: boolean) {
    const {state} = session
    let text: ChunkedText
    try {
      // Another file may have taken the place, or a link there leads elsewhere.
      session.key = keyOf(await realPath(state.path))
      text = await readFinishedText(state.path, session.disk)
    } catch (error) {
      if (!isMissing(error) || state.pendingCreation) return
      if (mayReturn && state.resourceState !== "missing") this.lookAgain(session)
      else this.markMissing(session)
      return
    }
    if (state.pendingCreation) {
      const file = await examineFile(state.path)
      if (file) session.identity = identityOf(file)
    }
    const outcome = this.sessions.follow(session, text)
    if (outcome) logEvent("info", `documents.external.${outcome}`)
  }

  private lookAgain({state}: DocumentSession) {
    const look = () =>
      this.refresh(state.path).catch(error => logErrorEvent("documents.external.failed", error))
    setTimeout(look, ABSENCE_MS).unref()
  }

  private markMissing(session: DocumentSession) {
    session.state.resourceState = "missing"
    this.sessions.publishFacts(session)
  }

  private assertMutation(sessions: DocumentSession[]) {
    const isBusy = (session: DocumentSession) =>
      hasUnsavedEdits(session) || (session.state.writerId !== null && this.isSealed(session.state.writerId))
    if (sessions.some(isBusy))
      throw new Error("Prepare and save document before changing its path or deleting it")
  }

  /** Keeps edits out of the documents while their files are deleted or moved. */
  private async mutate<Result>(sessions: DocumentSession[], operation: () => Promise<Result>) {
    this.assertMutation(sessions)
    for (const session of sessions) this.mutating.add(session)
    try {
      return await operation()
    } finally {
      for (const session of sessions) this.mutating.delete(session)
      this.onChanged(sessions)
    }
  }
}
