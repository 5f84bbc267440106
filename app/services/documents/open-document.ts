import {shallowReactive} from "vue"
import type {ChangeBatch, DocumentState} from "../../../packages/core"
import type {DiscardOptions} from "../../../packages/core/channels/documents"
import {failureText} from "../../i18n"
import {AutosaveTimer} from "./autosave-timer"
import {DocumentClient} from "./document-client"
import {documentsApi, type OpenOptions} from "./documents-api"
import {markPending} from "./pending-paths"
import {documentLifecycle} from "./window-documents"

/** Milliseconds after a change for which previews wait: drawing them would hold up the next letter. */
const PREVIEW_PAUSE = 80
/** Seconds after which a save that failed by itself is tried again. */
const RETRY_PAUSE = 5
/** Seconds after which a save is tried again that an operation held up. */
const HELD_PAUSE = 1

/** What shows a document and takes edits of it. */
export interface DocumentSurface {
  /**
   * Shows another text; only what differs changes.
   * @param undo "step" makes the change an undo step, "last step" a part of the last one
   * @returns true when there was a change that can be undone
   */
  synchronizeContent(text: string, undo?: "step" | "last step"): unknown
  setReadOnly(isReadOnly: boolean): void
  /** It has input that must be finished before another text may come. */
  readonly isComposing: boolean
  /** Reports what stands in inputs within the text, such as that of a property. */
  flushCellInputs?(): void
  /** Resolves when everything that was typed has been reported. */
  whenDocumentSettled(): Promise<unknown>
  getContent(): string | Promise<string>
}

/**
 * How a document stands to its file: "conflict" when both have changed, "missing" when the file is gone, "failed" when
 * edits could not be saved.
 */
export type DocumentCondition = "clean" | "edited" | "conflict" | "missing" | "failed"

interface ShowOptions {
  /** The surface only shows the document. */
  isPreview?: boolean
  /** What was typed elsewhere in this window meanwhile is an undo step on the surface. */
  undoesAll?: boolean
}

/** A change that didn't come from this window: nothing to undo here. */
interface ForeignChange {
  /** Of the text before it. */
  from: number
  /** Of the text after it. */
  version: number
  before: string
  after: string
}

/** Foreign changes that are told apart from what was typed between them. */
const MAX_FOREIGN_CHANGES = 3

interface Standing extends Pick<DocumentState, "resourceState"> {
  isDirty: boolean
  /** The window's edits and the host's text have parted. */
  isParted?: boolean
  hasFailed: boolean
}

export function conditionOf({resourceState, isDirty, isParted, hasFailed}: Standing): DocumentCondition {
  if (isParted || resourceState === "conflict") return "conflict"
  if (resourceState === "missing") return "missing"
  if (!isDirty) return "clean"
  return hasFailed ? "failed" : "edited"
}

export interface DocumentListener {
  /** The text has become another one: by changes made here, or in any other way. */
  onText?(document: OpenDocument, changes?: ChangeBatch[]): void
  /** The host has told something new. */
  onState?(document: OpenDocument, previousPath: string): void
  /** Something typed was refused. */
  onFailure(error: unknown): void
  onSaved?(): unknown
}

/** What the interface shows of an open document. */
export interface DocumentFacts {
  path: string
  isReadOnly: boolean
  /** The file is no UTF-8 text: it is read only for everybody. */
  isLossy: boolean
  condition: DocumentCondition
  /** Why edits could not be saved, when that has failed. */
  failure: string
}

interface OpenDocumentOptions extends OpenOptions {
  signal?: AbortSignal
  client?: DocumentClient
  /** Edits are saved whatever the user's setting says, also into a file that was deleted. */
  savesAlways?: boolean
}

/**
 * A document of the host on the surfaces that show it. What is typed on one of them is an edit of the document, and
 * what changes elsewhere comes to all of them. It saves by itself when the user wants that.
 */
export class OpenDocument {
  /** Reactive. */
  readonly facts: DocumentFacts
  /** The surfaces on the screen. Others are brought up to date when they are shown again. */
  private readonly shown = new Set<DocumentSurface>()
  /** Those that only show it. */
  private readonly previews = new WeakSet<DocumentSurface>()
  private readonly undoingAll = new WeakSet<DocumentSurface>()
  /** Those whose last undo step is what was typed elsewhere: more of that belongs to it. */
  private readonly following = new WeakSet<DocumentSurface>()
  private readonly foreignChanges: ForeignChange[] = []
  /** The version of the text that each surface has got or made. */
  private readonly shownVersions = new WeakMap<DocumentSurface, number>()
  /** Surfaces with a change that was refused: their offsets mean nothing to the document. */
  private readonly astray = new WeakSet<DocumentSurface>()
  private readonly autosave = new AutosaveTimer(() => void this.saveUnasked())
  private announcedVersion: number
  private pathEpoch: number
  private previewTimer?: ReturnType<typeof setTimeout>
  private saveFailure?: unknown
  /** The user gives up what was typed here: a step that can be undone, though the text comes from the file. */
  private isDiscarding = false

  /** @param path as the window names it; the host's own may lead through links */
  constructor(
    path: string,
    readonly client: DocumentClient,
    private readonly listener: DocumentListener,
    private readonly savesAlways = false,
  ) {
    this.announcedVersion = client.textVersion
    this.pathEpoch = client.state.pathEpoch
    this.facts = shallowReactive({path, isReadOnly: false, isLossy: false, condition: "clean", failure: ""})
    client.onChange = () => this.follow()
    this.updateFacts()
  }

  static async open(path: string, listener: DocumentListener, options: OpenDocumentOptions = {}) {
    const {signal, client = new DocumentClient(documentsApi), createOnSave, savesAlways} = options
    signal?.throwIfAborted()
    const dispose = () => client.dispose()
    signal?.addEventListener("abort", dispose)
    try {
      await client.open(path, createOnSave ? {createOnSave} : undefined)
    } finally {
      signal?.removeEventListener("abort", dispose)
    }
    if (signal?.aborted) {
      client.dispose()
      // The host counts the opening all the same.
      await release(client)
      throw signal.reason
    }
    return new OpenDocument(path, client, listener, savesAlways)
  }

  get id() {
    return this.client.state.documentId
  }
  get path() {
    return this.facts.path
  }
  get text() {
    return this.client.text
  }
  get length() {
    return this.client.length
  }

  private follow() {
    const previousPath = this.path
    if (!this.isDiscarding) this.noteForeignChange()
    this.updateFacts()
    this.updateSurfaces()
    this.announceText()
    this.listener.onState?.(this, previousPath)
  }

  private noteForeignChange() {
    const {foreignChanges, client, announcedVersion} = this
    const {textVersion: version} = client
    if (version === announcedVersion) return
    const {text: after} = client
    const last = foreignChanges.at(-1)
    // Nothing was typed between the two.
    if (last?.version === announcedVersion) Object.assign(last, {version, after})
    else foreignChanges.push({from: announcedVersion, version, before: client.replacedText, after})
    if (foreignChanges.length <= MAX_FOREIGN_CHANGES) return
    const [first, second] = foreignChanges.splice(0, 2)
    foreignChanges.unshift({...second!, from: first!.from, before: first!.before})
  }

  private updateFacts() {
    const {facts, client} = this
    const {path, pathEpoch, writable, isLossy = false} = client.state
    if (pathEpoch !== this.pathEpoch) {
      markPending(facts.path, false)
      facts.path = path
      this.pathEpoch = pathEpoch
    }
    facts.isReadOnly = writable === false
    facts.isLossy = isLossy
    facts.condition = this.condition
    facts.failure = facts.condition === "failed" ? failureText(client.failure ?? this.saveFailure) : ""
    markPending(facts.path, client.dirty)
    if (!this.autosave.isWaiting) this.saveSoon()
  }

  private get condition(): DocumentCondition {
    const {state, conflicted, dirty, failure} = this.client
    return conditionOf({
      resourceState: state.resourceState,
      isDirty: dirty,
      isParted: conflicted,
      hasFailed: Boolean(failure || this.saveFailure),
    })
  }

  private announceText(changes?: ChangeBatch[]) {
    const {textVersion} = this.client
    if (textVersion === this.announcedVersion) return
    this.announcedVersion = textVersion
    this.listener.onText?.(this, changes)
  }

  // ------------------------------------------------------------------------------ surfaces

  /** Brings a surface to the document, which it then follows until it is hidden. */
  show(surface: DocumentSurface, {isPreview, undoesAll}: ShowOptions = {}) {
    this.shown.add(surface)
    if (undoesAll) this.undoingAll.add(surface)
    if (isPreview) this.previews.add(surface)
    else this.previews.delete(surface)
    this.updateSurfaces({previewsWait: false})
    // Somebody may write there now.
    if (!isPreview) this.following.delete(surface)
  }

  hide(surface: DocumentSurface) {
    this.shown.delete(surface)
  }

  /**
   * Brings the surfaces on the screen up to the document: one with unfinished input when it has finished, and previews
   * after a pause.
   */
  private updateSurfaces({previewsWait = true} = {}) {
    const {client} = this
    clearTimeout(this.previewTimer)
    for (const surface of this.shown) {
      const isPreview = this.previews.has(surface)
      surface.setReadOnly(this.facts.isReadOnly || isPreview)
      if (this.shownVersions.get(surface) === client.textVersion) continue
      if (isPreview && previewsWait) {
        this.previewTimer = setTimeout(() => this.updateSurfaces({previewsWait: false}), PREVIEW_PAUSE)
        continue
      }
      if (surface.isComposing) {
        const goOn = () => this.updateSurfaces()
        surface.whenDocumentSettled().then(goOn, goOn)
        return
      }
      // It belongs to the text that shows, and may have no place in another one.
      if (this.shownVersions.has(surface) && !client.state.frozen) surface.flushCellInputs?.()
      if (this.shownVersions.get(surface) === client.textVersion) continue
      this.bringUpToDate(surface)
      this.shownVersions.set(surface, client.textVersion)
      this.astray.delete(surface)
    }
    if (this.shown.size && client.needsBinding) client.setRendered(client.text)
  }

  private bringUpToDate(surface: DocumentSurface) {
    const {text} = this
    const known = this.shownVersions.get(surface)
    if (known === undefined || !this.undoingAll.has(surface) || this.astray.has(surface)) {
      surface.synchronizeContent(text, this.isDiscarding ? "step" : undefined)
      return
    }
    for (const {from, version, before, after} of this.foreignChanges) {
      if (version <= known) continue
      // Otherwise it shows the text before, or has even got a part of the change.
      if (known < from) this.addTyped(surface, before)
      surface.synchronizeContent(after)
    }
    this.addTyped(surface, text)
  }

  private addTyped(surface: DocumentSurface, text: string) {
    const undo = this.following.has(surface) ? "last step" : "step"
    if (surface.synchronizeContent(text, undo)) this.following.add(surface)
  }

  /**
   * What was changed on a surface since it told last, in offsets of the file's text.
   * @param text gives the surface's whole text, for when the changes alone make no sense
   */
  takeChanges(surface: DocumentSurface, changes: ChangeBatch[], text?: () => string) {
    if (this.astray.has(surface)) {
      if (text) return this.takeText(surface, text())
      // Its whole text says what it holds, but it answers no questions while it reports.
      queueMicrotask(() => this.settle(surface).catch(this.listener.onFailure))
      return
    }
    this.edit(surface, () => this.client.editChanges(changes), changes)
  }

  /** The whole text of a surface that reports no changes. */
  takeText(surface: DocumentSurface, text: string) {
    this.edit(surface, () => this.client.edit(text))
  }

  private edit(surface: DocumentSurface, apply: () => void, changes?: ChangeBatch[]) {
    const {client} = this
    const before = client.textVersion
    try {
      if (!this.shown.has(surface) && this.shownVersions.get(surface) !== before)
        throw new Error("An editor in the background has missed changes")
      apply()
      this.astray.delete(surface)
    } catch (error) {
      // In conflict the client takes the text all the same.
      if (client.textVersion === before) this.astray.add(surface)
      if (!client.conflicted) this.listener.onFailure(error)
    } finally {
      if (client.textVersion !== before) {
        this.shownVersions.set(surface, client.textVersion)
        this.saveSoon()
        this.updateFacts()
        this.updateSurfaces()
        this.announceText(changes)
      }
    }
  }

  /** Resolves when everything typed on a surface is in the text. */
  async settle(surface: DocumentSurface) {
    await surface.whenDocumentSettled()
    if (this.facts.isReadOnly || !this.astray.has(surface)) return
    this.takeText(surface, await surface.getContent())
  }

  /** The text with everything that was typed, to be saved elsewhere. */
  async draft(): Promise<string> {
    await Promise.allSettled([...this.shown].map(surface => this.settle(surface)))
    return this.text
  }

  // ------------------------------------------------------------------------------ saving

  private get savesByItself() {
    const {condition, savesAlways, facts, client} = this
    const needsNoDecision =
      condition === "edited" ||
      condition === "failed" ||
      (condition === "missing" && savesAlways && client.dirty)
    return needsNoDecision && !facts.isReadOnly && (savesAlways || documentLifecycle.autoSave())
  }

  private saveSoon(seconds = Math.max(1, Number(documentLifecycle.autoSaveInterval()) || 1)) {
    if (this.savesByItself) this.autosave.restart(seconds)
    else this.autosave.stop()
  }

  /** Saves without being asked, if the user wants that; tries again until it works. */
  async saveUnasked() {
    if (!this.savesByItself) return
    // An operation holds the document and decides about it.
    if (this.client.state.frozen || documentLifecycle.busy) return this.saveSoon(HELD_PAUSE)
    await this.save(this.savesAlways).catch(() => this.saveSoon(RETRY_PAUSE))
  }

  /** @param recreate makes a missing file again */
  async save(recreate = false) {
    this.autosave.stop()
    try {
      await this.client.save(false, recreate)
      this.saveFailure = undefined
    } catch (error) {
      this.saveFailure = error
      throw error
    } finally {
      this.follow()
    }
    await this.listener.onSaved?.()
  }

  // ------------------------------------------------------------------------------ ways out of a conflict

  /** The text on disk, and the one here. */
  async versions() {
    const {disk} = await documentsApi.versions(this.id)
    return {disk, current: this.text}
  }

  /** Writes the text here over the file's, as long as that is the one that the user saw. */
  async overwrite(expectedDisk: string) {
    await this.client.overwrite(expectedDisk)
    this.saveFailure = undefined
    this.follow()
  }

  /** Takes the text on disk. False when the user declined. */
  async discard(options?: DiscardOptions): Promise<boolean> {
    for (const surface of this.shown) surface.flushCellInputs?.()
    this.isDiscarding = true
    try {
      if (!(await this.client.discard(options))) return false
      this.saveFailure = undefined
      this.follow()
      return true
    } finally {
      this.isDiscarding = false
    }
  }

  /** Makes this window the writer of the document. */
  async takeOver() {
    this.client.state = await documentsApi.takeOver(this.id)
    this.follow()
  }

  // ------------------------------------------------------------------------------ the end

  /** Gives the document back to the host, which keeps edits that could not be saved. The surfaces may live on. */
  async close() {
    const {client} = this
    clearTimeout(this.previewTimer)
    this.autosave.stop()
    this.shown.clear()
    client.onChange = undefined
    // The last edits reach the host before the document is given up there, and the disk if the user leaves that to us.
    await client.drain().catch(() => {})
    if (this.savesByItself) {
      const saving = client.save(false, this.savesAlways)
      await saving.then(() => this.listener.onSaved?.()).catch(() => {})
    }
    client.dispose()
    markPending(this.path, false)
    await release(client)
  }
}

const release = ({state}: DocumentClient) =>
  documentsApi
    .release(state.documentId, false, true)
    .catch(error => console.error("Document release failed", error))
