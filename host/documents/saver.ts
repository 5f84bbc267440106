import {dirname, resolve} from "node:path"
import {
  ChunkedText,
  codedError,
  type DocumentState,
  hasCode,
  isDocumentDirty,
  isMissing,
  reportOf,
  type SaveResult,
  type SentDocumentState,
  toFilePath,
} from "../../packages/core"
import {examineFile, identityOf, keyOf, realPath} from "../file-place"
import {makeFolder} from "../make-folder"
import {isDoneWithin} from "../patience"
import {putFile} from "../replace-file"
import {createDocumentExclusive} from "./safe-write"
import {type DocumentSession, followDisk, stateOf} from "./session"
import type {DocumentSessions} from "./sessions"
import {readText} from "./text-file"
import type {WriteCoordinator} from "./write-coordinator"

/** Replaces a file's text, provided that it holds the expected one. */
export type ReplaceText = (path: string, text: ChunkedText, expected?: ChunkedText) => Promise<void>

export interface SaveOptions {
  /** Overwrite the text that another program wrote. */
  force?: boolean
  /** With `force`: the only text that may be overwritten. */
  expectedDisk?: string
  /** Make a missing file again, with the folders that it was in. */
  recreate?: boolean
}

/** Milliseconds that a drive may take to save a document. */
const PATIENCE_MS = 15_000

/** The window that saves has the text. */
type Result = SaveResult<SentDocumentState>

const saved = ({state}: DocumentSession, status: "saved" | "unchanged", revision: number): Result => ({
  status,
  revision,
  snapshot: {...state},
})

const refused = (
  {state}: DocumentSession,
  status: Exclude<SaveResult["status"], "saved" | "unchanged">,
  reason: unknown,
): Result => ({status, ...reportOf(reason), snapshot: {...state}})

/** Where a drive was ejected, its empty mount point remains: a file made there would vanish under the drive's return. */
async function assertSameDrive(path: string, identity: string | undefined) {
  const folder = dirname(path)
  const status = await examineFile(folder)
  if (!status && folder !== path) return assertSameDrive(folder, identity)
  if (status && identity && !identity.startsWith(`${status.dev}:`))
    throw codedError("ENODEV", `ENODEV: the drive of the file is gone, open '${path}'`)
}

/** The text that the file has to hold to be overwritten. */
function replacedText({disk, external}: DocumentSession, {force, expectedDisk}: SaveOptions) {
  if (!force) return disk
  return (expectedDisk === undefined ? external : ChunkedText.of(expectedDisk)) ?? disk
}

/** Whether the user has said what to do about a file that another program has changed or removed. */
const isSettled = (trouble: "conflict" | "missing", {force, recreate}: SaveOptions) =>
  trouble === "conflict" ? force : recreate

/** Writes documents to their files. Whatever goes wrong, the text stays in the session and the result tells. */
export class DocumentSaver {
  constructor(
    private readonly sessions: DocumentSessions,
    private readonly coordinator: WriteCoordinator,
    private readonly replace: ReplaceText,
  ) {}

  /** A save that takes too long is told as failed. When it ends well after all, the windows hear of that. */
  async save(session: DocumentSession, options: SaveOptions): Promise<Result> {
    const saving = this.saveInTurn(session, options)
    if (await isDoneWithin(PATIENCE_MS, saving)) return saving
    return refused(session, "failed", `ETIMEDOUT: the drive doesn't answer, write '${session.state.path}'`)
  }

  private async saveInTurn(session: DocumentSession, options: SaveOptions): Promise<Result> {
    const {pathEpoch, pendingCreation} = session.state
    const attempt = () => this.attempt(session, pathEpoch, options)
    const result =
      options.recreate || pendingCreation
        ? this.coordinator.exclusive([session.key], attempt)
        : this.coordinator.write(session.key, attempt)
    return this.track(session, result).catch(error => {
      // Only the coordinator refuses: the path was deleted while the save waited.
      if (!hasCode(error, "EDELETED")) throw error
      if (session.state.pathEpoch !== pathEpoch) return refused(session, "cancelled", "Document path changed")
      this.setResource(session, "missing")
      return refused(session, "missing", error)
    })
  }

  /** Writes the text to another file, which the document then belongs to. The old file stays as it is. */
  async saveAs(session: DocumentSession, path: string, mayReplace: boolean): Promise<DocumentState> {
    const {state} = session
    // A save that still runs waits for a drive that may never answer: the text needs another place all the more.
    const isFree = await isDoneWithin(1000, Promise.allSettled(session.saves))
    const creation = this.coordinator.exclusive(isFree ? [session.key, path] : [path], async () => {
      const {revision} = state
      const {text} = session
      await (mayReplace ? putFile(path, text.toString()) : createDocumentExclusive(path, text))
      const target = await realPath(path)
      const previousPath = state.path
      const file = await examineFile(target)
      session.key = keyOf(target)
      if (file) session.identity = identityOf(file)
      session.disk = text
      session.external = undefined
      state.path = toFilePath(resolve(path))
      state.pathEpoch++
      state.persistedRevision = revision
      state.resourceState = "present"
      delete state.pendingCreation
      delete state.discardedMissingRevision
      this.coordinator.recreated(target)
      this.sessions.publish(session, {previousPath})
      this.tellOthers(session)
      return stateOf(session)
    })
    return this.track(session, creation)
  }

  /** A discard waits for the saves that it would overtake. */
  private async track<Result>(session: DocumentSession, save: Promise<Result>) {
    session.saves.add(save)
    try {
      return await save
    } finally {
      session.saves.delete(save)
      // Its window may have gone meanwhile; a saved text needs no keeping.
      if (!session.viewers.size && !isDocumentDirty(session.state)) this.sessions.remove(session)
    }
  }

  private setResource(session: DocumentSession, resourceState: DocumentState["resourceState"]) {
    session.state.resourceState = resourceState
    this.sessions.publishFacts(session)
  }

  private async attempt(session: DocumentSession, pathEpoch: number, options: SaveOptions): Promise<Result> {
    const {state} = session
    const {force = false, recreate = false} = options
    const isElsewhere = () => state.pathEpoch !== pathEpoch
    const cancelled = () => refused(session, "cancelled", "Document path changed")
    if (isElsewhere()) return cancelled()
    const {resourceState, revision} = state
    const {text} = session
    if (resourceState !== "present" && !isSettled(resourceState, options))
      return refused(session, resourceState, "Resolve the missing or externally changed document first")

    const isNew = state.pendingCreation === true && resourceState === "present" && !force
    if (isNew && !text.toString().trim()) {
      if (state.persistedRevision !== revision) {
        state.persistedRevision = revision
        this.sessions.publishFacts(session)
      }
      return saved(session, "unchanged", revision)
    }
    try {
      const mustCreate = isNew || (recreate && !(await examineFile(state.path)))
      if (resourceState === "missing" && !mustCreate) {
        const found = await readText(state.path, session.disk)
        // The file may also be back as it was.
        if (!found.equals(session.disk)) return this.refuseOther(session, found)
      }
      if (!mustCreate && resourceState === "present" && state.persistedRevision === revision)
        return saved(session, "unchanged", revision)

      if (mustCreate) await this.create(session, text, recreate)
      else await this.replace(state.path, text, replacedText(session, options))
      return isElsewhere() ? cancelled() : await this.confirm(session, text, revision)
    } catch (error) {
      if (isElsewhere()) return cancelled()
      return (await this.followOther(session, text, revision, error)) ?? this.fail(session, error)
    }
  }

  private async create({state, identity}: DocumentSession, text: ChunkedText, recreate: boolean) {
    const place = await realPath(state.path)
    if (recreate) {
      await assertSameDrive(place, identity)
      await makeFolder(dirname(place))
    }
    await createDocumentExclusive(place, text)
    this.coordinator.recreated(place)
  }

  /** Another program has changed the file, but nothing was to be saved, since edits were taken back: it follows. */
  private async followOther(session: DocumentSession, text: ChunkedText, revision: number, error: unknown) {
    if (!hasCode(error, "ECONFLICT") || !text.equals(session.disk)) return
    const found = await readText(session.state.path).catch(() => undefined)
    if (!found) return
    session.state.persistedRevision = Math.max(session.state.persistedRevision, revision)
    if (followDisk(session, found) === "conflict") return
    this.sessions.publish(session)
    return saved(session, "unchanged", revision)
  }

  /** Another file has taken the place of the document's missing one. */
  private refuseOther(session: DocumentSession, found: ChunkedText): Result {
    session.external = found
    this.setResource(session, "conflict")
    const message = "A new file already exists at the original path; compare it before overwriting"
    return refused(session, "conflict", message)
  }

  private async confirm(session: DocumentSession, text: ChunkedText, revision: number): Promise<Result> {
    const {state} = session
    const file = await examineFile(state.path)
    if (file) session.identity = identityOf(file)
    if (revision < state.persistedRevision) {
      // It was given up meanwhile, but the file has it now.
      this.sessions.follow(session, text)
      return saved(session, "saved", revision)
    }
    session.disk = text
    session.external = undefined
    delete state.pendingCreation
    delete state.discardedMissingRevision
    state.persistedRevision = Math.max(state.persistedRevision, revision)
    this.setResource(session, "present")
    this.tellOthers(session)
    return saved(session, "saved", revision)
  }

  /** Other windows' documents of the file follow at once. */
  private tellOthers(session: DocumentSession) {
    for (const other of this.sessions.all()) {
      if (other === session || other.key !== session.key) continue
      other.identity = session.identity
      this.sessions.follow(other, session.disk)
    }
  }

  private async fail(session: DocumentSession, error: unknown): Promise<Result> {
    const {state} = session
    if (isMissing(error) || hasCode(error, "EDELETED")) state.resourceState = "missing"
    else if (hasCode(error, "ECONFLICT", "EEXIST", "EUNCERTAIN")) {
      state.resourceState = "conflict"
      session.external = await readText(state.path).catch(() => session.external)
      if (session.external !== undefined) delete state.pendingCreation
    }
    this.sessions.publishFacts(session)
    const {resourceState} = state
    const status = resourceState === "present" ? "failed" : resourceState
    return refused(session, hasCode(error, "EUNCERTAIN") ? "uncertain" : status, error)
  }
}
