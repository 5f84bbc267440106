import {
  type ChangeBatch,
  ChunkedText,
  type ContentRequest,
  type DocumentState,
  errorFrom,
  failure,
  type PatchRequest,
  toError,
} from "../../../packages/core"
import type {DiscardOptions} from "../../../packages/core/channels/documents"
import {within} from "../timeout"
import type {DocumentsApi, OpenOptions} from "./documents-api"
import {follows} from "./state-order"

/** Milliseconds between two requests, so that typing is not one request a key; more for long texts, which cost more. */
const sendInterval = (length: number) => Math.min(1000, Math.max(150, length / 10_000))
/** An answer that takes longer counts as lost, in milliseconds; the request can be repeated safely. */
const ANSWER_TIMEOUT = 30_000

/** What the client needs of the documents service. Without `patch`, edits travel as whole texts. */
type DocumentClientApi = Pick<DocumentsApi, "open" | "edit" | "save" | "discard" | "onChange"> &
  Partial<Pick<DocumentsApi, "patch">>

/** An edit request with what it stands for. */
interface SentEdit {
  request: ContentRequest | PatchRequest
  /** The text that the request produces. */
  text: string
  /** The local edits up to this one are in it. */
  version: number
}

const conflicts = {
  pendingInput:
    "Document changed while local input was pending; save your draft separately or discard it explicitly",
  staleView:
    "The visible document changed externally; save this draft separately or discard it before rebinding",
  staleProjection: "The document projection is stale; edits retained for explicit recovery",
}

/** Whether the host has taken over a text that another program wrote. */
const isFromFile = (notice: DocumentState, {pathEpoch, leaseEpoch}: DocumentState) =>
  notice.operationId === undefined &&
  notice.resourceState === "present" &&
  notice.revision === notice.persistedRevision &&
  notice.pathEpoch === pathEpoch &&
  notice.leaseEpoch === leaseEpoch

/**
 * A window's client of one document that the host holds. It keeps the window's text, sends edits one request
 * at a time, follows changes made elsewhere, and stops writing as soon as the two have parted: the draft
 * then stays here until it is saved elsewhere or discarded.
 */
export class DocumentClient {
  /** The accepted state. The owner may replace it by one that the host answered to the owner. */
  state!: DocumentState
  private content = ChunkedText.of("")
  private replaced = this.content
  /** Rises whenever `text` becomes another one, typed here or taken from the host. */
  textVersion = 0
  /** Called with each accepted state, and when edits could not be handed over. */
  onChange?: (state: DocumentState) => void

  /** What the editor showed or reported last. */
  private rendered?: string | ChunkedText
  /** The host's revision that the shown text belongs to. */
  private projectionRevision = 0
  private queue: Promise<void> = Promise.resolve()
  private queuedJobs = 0
  private gathering?: ReturnType<typeof setTimeout>
  private lastSentAt = Number.NEGATIVE_INFINITY
  /** Counts local edits; `acceptedVersion` is the count that the host has confirmed. */
  private localVersion = 0
  private acceptedVersion = 0
  private conflict = false
  private error?: Error
  /** The request under way. */
  private submitted?: SentEdit
  /** Changes since the last request, or undefined when the next one must carry the whole text. */
  private batches?: ChangeBatch[] = []
  /** The last request that failed or lost its answer. Repeated under its operation id, it is applied once. */
  private failed?: SentEdit
  /** What the window shows while the host has taken over a newer text from the file. */
  private outdated?: {state: DocumentState; text: string}
  private stop?: () => void

  constructor(readonly api: DocumentClientApi) {}

  /** The window's text, with edits that the host has not confirmed. Reading it anew after each key costs its length. */
  get text(): string {
    return this.content.toString()
  }
  private set text(text) {
    this.content = ChunkedText.of(text)
  }
  /** The text before the last one that came from elsewhere. */
  get replacedText(): string {
    return this.replaced.toString()
  }
  private replaceText(text: string) {
    this.replaced = this.content
    this.text = text
    this.textVersion++
  }
  /** Of the text, in UTF-16 code units. */
  get length() {
    return this.content.length
  }

  get boundRevision() {
    return this.projectionRevision
  }
  /** Whether the host's text changed: the owner shows `text`, then calls `setRendered`. */
  get needsBinding() {
    return this.projectionRevision !== this.state.revision
  }
  get failure() {
    return this.error
  }
  get conflicted() {
    return this.conflict
  }
  get dirty() {
    const {state} = this
    return (
      this.hasUnconfirmedEdits || (state.writable !== false && state.revision !== state.persistedRevision)
    )
  }

  private get hasUnconfirmedEdits() {
    return this.localVersion !== this.acceptedVersion
  }

  accepts(candidate: DocumentState, current = this.state): boolean {
    return follows(candidate, current)
  }

  async open(path: string, options?: OpenOptions): Promise<string> {
    // Changes may arrive between the host's opening and its answer.
    const early = new Map<string, DocumentState>()
    this.stop = this.api.onChange(notice => {
      if (this.state) return this.receive(notice)
      const known = early.get(notice.documentId)
      if (!known || follows(notice, known)) early.set(notice.documentId, notice)
    })
    let state: DocumentState
    try {
      state = await this.api.open(path, options)
    } catch (error) {
      this.dispose()
      throw error
    }
    const newer = early.get(state.documentId)
    this.state = newer && follows(newer, state) ? newer : state
    this.text = this.state.content
    this.projectionRevision = this.state.revision
    return this.text
  }

  private receive(notice: DocumentState) {
    if (!follows(notice, this.state)) return
    const isOwnText = this.settleOwnEdit(notice)
    const isNewText = notice.revision > this.state.revision && !isOwnText
    if (isNewText && isFromFile(notice, this.state)) {
      // The edits on their way belong to the text before: the host sets them beside the file's.
      if (this.hasUnconfirmedEdits && !this.conflict) return
      this.outdated ??= {state: this.state, text: this.text}
    } else if (isNewText) {
      this.outdated = undefined
      if (this.hasUnconfirmedEdits) this.enterConflict(conflicts.pendingInput)
    }
    this.state = notice
    if (isOwnText) this.projectionRevision = notice.revision
    if (!this.hasUnconfirmedEdits) {
      if (isNewText) this.replaceText(notice.content)
      else this.text = notice.content
    }
    this.onChange?.(notice)
  }

  /**
   * Edits of this window come back in notices, at times before their answer or long after it was lost.
   * Answers whether the notice holds the text of one.
   */
  private settleOwnEdit({operationId, content}: DocumentState): boolean {
    const own = [this.submitted, this.failed].find(
      sent => sent && (sent.request.operationId === operationId || sent.text === content),
    )
    if (!own) return false
    this.acceptedVersion = Math.max(this.acceptedVersion, own.version)
    if (own === this.failed) this.failed = undefined
    if (!this.conflict && !this.hasUnconfirmedEdits) this.error = undefined
    return own.text === content
  }

  // ------------------------------------------------------------------------------ the editor's side

  /**
   * Records the text that the editor shows. False when it is bound to another revision than the host's,
   * or while the client is in conflict.
   */
  setRendered(text: string, revision = this.state.revision): boolean {
    this.rendered = text
    if (revision !== this.state.revision || this.conflict) return false
    this.projectionRevision = revision
    this.outdated = undefined
    return true
  }

  refreshRendered(text: string) {
    this.rendered = text
  }

  /** The editor reports its current text; a difference to the last one is an edit. */
  capture(text: string) {
    if (this.rendered !== undefined && this.rendered.toString() !== text) this.edit(text)
    this.rendered = text
  }

  edit(text: string) {
    if (text === this.text || text === this.shownText) return
    this.checkWritable()
    this.returnToShownText()
    this.batches = undefined
    this.text = text
    this.acceptLocal()
  }

  /** Takes change batches against `text`; invalid ones throw and change nothing. */
  editChanges(batches: ChangeBatch[]) {
    this.checkWritable()
    const shown = this.outdated ? ChunkedText.of(this.outdated.text) : this.content
    const changed = shown.change(batches)
    if (changed.equals(shown)) return
    this.returnToShownText()
    this.content = changed
    this.batches?.push(...batches)
    this.acceptLocal()
  }

  private checkWritable() {
    if (this.state.writable === false) throw failure("readOnlyHere")
    if (this.state.frozen) throw failure("documentCloses")
  }

  /** What the user sees and edits. */
  private get shownText() {
    return this.outdated?.text ?? this.text
  }

  /** An edit of a text that the file has replaced: the host sets both side by side, as a conflict. */
  private returnToShownText() {
    if (!this.outdated) return
    this.state = this.outdated.state
    this.text = this.outdated.text
    this.outdated = undefined
  }

  private acceptLocal() {
    this.textVersion++
    this.rendered = this.content
    this.localVersion++
    if (!this.conflict && this.needsBinding) this.enterConflict(conflicts.staleView)
    if (this.conflict) throw this.error
    const wait = Math.max(0, this.lastSentAt + sendInterval(this.length) - performance.now())
    this.gathering ??= setTimeout(() => this.submit(), wait)
  }

  private enterConflict(message: string): Error {
    if (!this.conflict) this.error = new Error(message)
    this.conflict = true
    return this.error!
  }

  // ------------------------------------------------------------------------------ sending

  private submit() {
    clearTimeout(this.gathering)
    this.gathering = undefined
    this.lastSentAt = performance.now()
    this.queuedJobs++
    this.queue = this.queue
      .then(() => this.sendEdits())
      .catch(error => {
        // A notice may have told meanwhile that the host has the edits all the same.
        if (this.conflict || !this.hasUnconfirmedEdits) return
        this.error = toError(error)
        this.onChange?.(this.state)
      })
      .finally(() => {
        this.queuedJobs--
      })
  }

  private failOnConflict() {
    if (this.conflict) throw this.error
  }

  private async sendEdits() {
    if (!this.hasUnconfirmedEdits) {
      if (!this.conflict) this.error = undefined
      return
    }
    this.failOnConflict()
    this.forgetOutdatedRequest()
    if (this.failed && this.failed.text !== this.text) {
      // The host may have applied it: settle that first, then send the whole text.
      await this.send(this.failed)
      this.batches = undefined
      if (!this.hasUnconfirmedEdits) return
    }
    if (this.needsBinding) throw this.enterConflict(conflicts.staleProjection)
    const next = this.failed ?? this.newRequest()
    this.batches = []
    await this.send(next)
  }

  private newRequest(): SentEdit {
    const {text, localVersion: version, batches, state} = this
    const edit = {
      documentId: state.documentId,
      baseRevision: state.revision,
      pathEpoch: state.pathEpoch,
      leaseEpoch: state.leaseEpoch,
      operationId: crypto.randomUUID(),
    }
    const request = batches && this.api.patch ? {...edit, batches} : {...edit, content: text}
    return {request, text, version}
  }

  private async send(edit: SentEdit) {
    const {request, text} = edit
    this.submitted = edit
    let answer: DocumentState
    try {
      const answering = "batches" in request ? this.api.patch!(request, text) : this.api.edit(request)
      answer = await within(ANSWER_TIMEOUT, answering, "The document service did not answer")
    } catch (error) {
      this.failed = edit
      this.batches = undefined
      throw error
    } finally {
      this.submitted = undefined
    }
    this.failed = undefined
    this.failOnConflict()
    this.confirm(edit, answer)
    this.error = undefined
  }

  private confirm({text, version}: SentEdit, answer: DocumentState) {
    const {revision} = this.state
    this.takeAnswer(answer)
    this.acceptedVersion = Math.max(this.acceptedVersion, version)
    if (answer.content === text) {
      // A newer notice may have overtaken the answer.
      if (this.state.revision === answer.revision) this.projectionRevision = answer.revision
    } else if (answer.revision > revision) {
      // The answer to a repeated request: the document has moved on since.
      if (this.hasUnconfirmedEdits) throw this.enterConflict(conflicts.pendingInput)
      this.replaceText(answer.content)
      this.onChange?.(this.state)
    }
  }

  /** After a rename or a change of writer the host refuses an older request for ever: the whole text goes as a new one. */
  private forgetOutdatedRequest() {
    const {pathEpoch, leaseEpoch} = this.state
    const request = this.failed?.request
    if (request?.pathEpoch !== pathEpoch || request.leaseEpoch !== leaseEpoch) this.failed = undefined
  }

  /** Answers tell nothing new about who may write. */
  private takeAnswer(answer: DocumentState) {
    if (follows(answer, this.state)) this.state = {...answer, writable: this.state.writable}
  }

  /** Hands all edits to the host; fails when that doesn't work or the client is in conflict. */
  async drain() {
    const isFailed = this.error && !this.conflict && this.hasUnconfirmedEdits && !this.queuedJobs
    if (this.gathering || isFailed) this.submit()
    await this.queue
    if (this.error) throw this.error
  }

  /** Sends unconfirmed edits again. */
  async retry() {
    this.failOnConflict()
    this.submit()
    await this.drain()
  }

  // ------------------------------------------------------------------------------ saving, discarding

  /**
   * Saves through the host, after all edits are there.
   * @param force writes over a file that was changed elsewhere
   * @param recreate makes a missing file again
   */
  async save(force = false, recreate = false) {
    await this.drain()
    if (this.state.writable === false) return
    this.finishSaving(await this.api.save(this.state.documentId, force, undefined, recreate))
  }

  /** Writes this window's text over a file that was changed elsewhere, as long as that holds the expected text. */
  async overwrite(expectedDisk: string) {
    if (this.conflict) {
      // The host gets the text as a whole, whatever it has by now.
      this.conflict = false
      this.error = this.failed = this.batches = this.outdated = undefined
      this.projectionRevision = this.state.revision
      this.submit()
    }
    await this.drain()
    this.finishSaving(await this.api.save(this.state.documentId, true, expectedDisk))
  }

  private finishSaving(result: Awaited<ReturnType<DocumentsApi["save"]>>) {
    this.receive({...result.snapshot, writable: this.state.writable})
    if (result.status !== "saved" && result.status !== "unchanged") throw errorFrom(result)
  }

  /** Gives up the window's edits for the text on disk. False when the user declined. */
  async discard(options?: DiscardOptions): Promise<boolean> {
    if (this.gathering) this.submit()
    await this.queue
    const state = await this.api.discard(this.state.documentId, options)
    if (!state) return false
    this.state = state
    this.replaceText(state.content)
    this.acceptedVersion = this.localVersion
    this.failed = undefined
    this.batches = []
    this.error = undefined
    this.conflict = false
    this.rendered = undefined
    this.outdated = undefined
    this.projectionRevision = state.revision
    this.onChange?.(state)
    return true
  }

  /** Ends the subscription to changes. The owner drains the client, then releases the document at the host. */
  dispose() {
    if (this.gathering) this.submit()
    this.stop?.()
    this.stop = undefined
  }
}
