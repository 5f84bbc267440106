import {rm} from "node:fs/promises"
import {dirname} from "node:path"
import {ChunkedText, errorMessage, isDocumentDirty, isMissing, isRecord} from "../../packages/core"
import {logErrorEvent} from "../logging"
import {exists} from "../path-checks"
import {readWhole} from "../read-file"
import {putFile} from "../replace-file"
import type {StateFile} from "../state-file"
import {temporaryPathFor} from "../temporary-file"
import {writeExistingDocument} from "./safe-write"
import {createSession, type DocumentSession} from "./session"
import type {DocumentSessions} from "./sessions"

/** Milliseconds that text may stay unsaved without a copy: more than autosave takes by default, which needs none. */
const UNKEPT_MS = 2500
/** One more for so many characters of it, which take time to write. */
const CHARACTERS_A_MS = 1000

interface Copy {
  path: string
  /** The document's path. */
  document: string
}

interface KeptCopy extends Copy {
  /** The text that it holds, as soon as it does. */
  text?: ChunkedText
  /** The file's text that was edited. */
  base: ChunkedText
  /** Its drive may take its time, or never answer: other copies don't wait for that. */
  writing?: Promise<unknown>
}

/** What a copy holds. */
interface Draft {
  text: string
  /** The file's text that was edited; none when there is no file yet. */
  base?: string
}

const isCopy = (value: unknown): value is Copy =>
  isRecord(value) && typeof value.path === "string" && typeof value.document === "string"

const isDraft = (value: unknown): value is Draft =>
  isRecord(value) &&
  typeof value.text === "string" &&
  (value.base === undefined || typeof value.base === "string")

/** Whether its text stands in no file: it is unsaved, or its file is gone. */
const isUnsaved = ({state}: DocumentSession) => isDocumentDirty(state)

/**
 * Keeps a copy of text that stays unsaved for a while, so that it outlives a host that is ended by force. The next run
 * has it as a draft, like that of a window that vanished: whoever opens the document gets it. The copies stand beside
 * the documents, since notes are kept nowhere but in their folder.
 */
export class KeptDrafts {
  private readonly copies = new Map<DocumentSession, KeptCopy>()
  /** Copies that this run can't read, as on a drive that is not there: a later one may. */
  private readonly unread = new Set<Copy>()
  private timer?: NodeJS.Timeout
  private forgetting = Promise.resolve()
  private failure?: string

  /** @param list names the copies */
  constructor(
    private readonly list: StateFile,
    private readonly sessions: DocumentSessions,
  ) {
    sessions.observers.add(() => {
      // Text that has been saved must not come back as if it were the newer one.
      if ([...this.copies].some(copy => this.isOutdated(copy))) void this.forgetOutdated()
      this.lookLater()
    })
  }

  /** Takes over what an earlier run has left. */
  async restore() {
    const listed = await this.list.read().catch(() => [])
    const copies = Array.isArray(listed) ? listed.filter(isCopy) : []
    await Promise.all(copies.map(copy => this.restoreCopy(copy)))
  }

  private async restoreCopy(copy: Copy) {
    this.unread.add(copy)
    try {
      this.takeOver(copy, JSON.parse((await readWhole(copy.path)).toString()))
    } catch (error) {
      if (!isMissing(error)) return logErrorEvent("documents.draft.unreadable", error)
      if (!(await exists(dirname(copy.path)))) return
    }
    this.unread.delete(copy)
  }

  private takeOver({path, document}: Copy, draft: unknown) {
    if (!isDraft(draft)) throw new Error("The file holds no draft")
    const {text, base} = draft
    const session = createSession(document, base === undefined ? undefined : ChunkedText.of(base))
    session.text = ChunkedText.of(text)
    session.state.revision++
    this.copies.set(session, {path, document, text: session.text, base: session.disk})
    this.sessions.add(session)
    this.sessions.publishFacts(session)
  }

  /** Whether the text, or a later one, has been saved or given up. */
  private isOutdated = ([session, {base}]: [DocumentSession, KeptCopy]) =>
    !this.sessions.has(session) || !isUnsaved(session) || session.disk !== base

  /** Settles when none is left. */
  forgetOutdated(): Promise<void> {
    this.forgetting = Promise.all([this.forgetting, this.removeOutdated()]).then(() => {})
    return this.forgetting
  }

  private async removeOutdated() {
    const outdated = [...this.copies].filter(this.isOutdated)
    if (!outdated.length) return
    for (const [session] of outdated) this.copies.delete(session)
    await this.writeList()
    const remove = async ([, {path, writing}]: (typeof outdated)[number]) => {
      await writing
      await rm(path, {force: true})
    }
    await Promise.all(outdated.map(remove)).catch(error => this.report(error))
  }

  /** It is tried again and again, and told once. */
  private report(error: unknown) {
    if (errorMessage(error) !== this.failure) logErrorEvent("documents.draft.unkept", error)
    this.failure = errorMessage(error)
  }

  private writeList() {
    const copies = [...this.unread, ...this.copies.values()]
    const names = copies.map(({path, document}): Copy => ({path, document}))
    return this.list.write(names).catch(error => this.report(error))
  }

  private lookLater() {
    if (this.timer) return
    const unsaved = this.sessions.all().filter(isUnsaved)
    if (!unsaved.length) return
    const length = unsaved.reduce((sum, {text}) => sum + text.length, 0)
    const onDisk = new Map(unsaved.map(session => [session, session.state.persistedRevision]))
    this.timer = setTimeout(() => this.look(onDisk), UNKEPT_MS + length / CHARACTERS_A_MS).unref()
  }

  /** @param before the documents that were unsaved when the wait began, each with the revision that was on disk */
  private look(before: Map<DocumentSession, number>) {
    this.timer = undefined
    const unsaved = this.sessions.all().filter(isUnsaved)
    // What has been saved since will soon be saved again.
    for (const session of unsaved)
      if (before.get(session) === session.state.persistedRevision) this.keep(session)
    if (unsaved.some(session => this.copies.get(session)?.text !== session.text)) this.lookLater()
  }

  /** Keeps what is unsaved now, since the host may soon be ended. */
  keepAll() {
    for (const session of this.sessions.all().filter(isUnsaved)) this.keep(session)
  }

  private keep(session: DocumentSession) {
    const {text, disk, state} = session
    const known = this.copies.get(session)
    if (known?.writing || known?.text === text) return
    const copy: KeptCopy = known ?? {path: temporaryPathFor(state.path), document: state.path, base: disk}
    this.copies.set(session, copy)
    const base = state.pendingCreation ? undefined : disk.toString()
    const write = async () => {
      if (!known) await this.writeList()
      const content = JSON.stringify({text: text.toString(), base} satisfies Draft)
      const {path} = copy
      await ((await exists(path)) ? writeExistingDocument(path, content) : putFile(path, content, 0o600))
      copy.text = text
    }
    copy.writing = write()
      .catch(error => this.report(error))
      .finally(() => {
        copy.writing = undefined
      })
  }
}
