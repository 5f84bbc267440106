import {shallowReactive} from "vue"
import type {QzEditor} from "../../../editor/api"
import type {ChangeBatch} from "../../../packages/core"
import type {DocumentClient} from "../../services"
import {markPending} from "../document-marks"

/** Milliseconds after a change for which previews wait: drawing them would hold up the next letter. */
const PREVIEW_PAUSE = 80

export interface DocumentListener {
  /** The text has become another one: by changes made here, or in any other way. */
  onText(document: MarkdownDocument, changes?: ChangeBatch[]): void
  /** The host has told something new. */
  onState(document: MarkdownDocument, previousPath: string): void
  /** Something typed was refused. */
  onFailure(error: unknown): void
}

/**
 * A document of the host in the editors that show it. What is typed in one of them is an edit of the document, and
 * what changes elsewhere comes into all of them.
 */
export class MarkdownDocument {
  /** What the interface shows of it; reactive. */
  readonly facts: {path: string; isReadOnly: boolean; inConflict: boolean; isMissing: boolean}

  /** The editors on the screen. Others are brought up to date when they are shown again. */
  private readonly shown = new Set<QzEditor>()
  /** Those that only show it. */
  private readonly previews = new WeakSet<QzEditor>()
  /** The version of the text that each editor has got or made. */
  private readonly versions = new WeakMap<QzEditor, number>()
  /** Editors with a change that was refused: their offsets mean nothing to the document. */
  private readonly astray = new WeakSet<QzEditor>()
  private announcedVersion: number
  private pathEpoch: number
  private previewTimer?: ReturnType<typeof setTimeout>

  /** @param path as the window names it; the host's own may lead through links */
  constructor(
    path: string,
    readonly client: DocumentClient,
    private readonly listener: DocumentListener,
  ) {
    this.announcedVersion = client.textVersion
    this.pathEpoch = client.state.pathEpoch
    this.facts = shallowReactive({path, isReadOnly: false, inConflict: false, isMissing: false})
    this.updateFacts()
    client.onChange = () => this.follow()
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
    this.updateFacts()
    this.updateEditors()
    this.announceText()
    this.listener.onState(this, previousPath)
  }

  private updateFacts() {
    const {path, pathEpoch, writable, resourceState} = this.client.state
    if (pathEpoch !== this.pathEpoch) {
      markPending(this.path, false)
      this.facts.path = path
      this.pathEpoch = pathEpoch
    }
    this.facts.isReadOnly = writable === false
    this.facts.inConflict = resourceState === "conflict"
    this.facts.isMissing = resourceState === "missing"
    markPending(this.path, this.client.dirty)
  }

  private announceText(changes?: ChangeBatch[]) {
    const {textVersion} = this.client
    if (textVersion === this.announcedVersion) return
    this.announcedVersion = textVersion
    this.listener.onText(this, changes)
  }

  // ------------------------------------------------------------------------------ editors

  /** Puts the document into an editor, which follows it until it is hidden. */
  show(editor: QzEditor, isPreview = false) {
    this.shown.add(editor)
    if (isPreview) this.previews.add(editor)
    else this.previews.delete(editor)
    editor.setOnChangeSet(changes => this.takeChanges(editor, changes))
    this.updateEditors({previewsWait: false})
  }

  hide(editor: QzEditor) {
    this.shown.delete(editor)
  }

  /**
   * Brings the editors on the screen up to the document: one that composes input, when it has finished, and previews
   * after a pause.
   */
  private updateEditors({previewsWait = true} = {}) {
    const {client} = this
    clearTimeout(this.previewTimer)
    for (const editor of this.shown) {
      const isPreview = this.previews.has(editor)
      editor.setReadOnly(this.facts.isReadOnly || isPreview)
      if (this.versions.get(editor) === client.textVersion) continue
      if (isPreview && previewsWait) {
        this.previewTimer = setTimeout(() => this.updateEditors({previewsWait: false}), PREVIEW_PAUSE)
        continue
      }
      if (editor.isComposing) {
        const goOn = () => this.updateEditors()
        editor.whenDocumentSettled().then(goOn, goOn)
        return
      }
      editor.synchronizeContent(client.text)
      this.versions.set(editor, client.textVersion)
      this.astray.delete(editor)
    }
    if (this.shown.size && client.needsBinding) client.setRendered(client.text)
  }

  private takeChanges(editor: QzEditor, changes: ChangeBatch[]) {
    if (this.astray.has(editor)) {
      // Its whole text says what it holds, but it answers no questions while it reports.
      queueMicrotask(() => this.settle(editor).catch(this.listener.onFailure))
      return
    }
    try {
      this.edit(editor, () => this.client.editChanges(changes), changes)
    } catch (error) {
      this.listener.onFailure(error)
    }
  }

  private edit(editor: QzEditor, apply: () => void, changes?: ChangeBatch[]) {
    const {client} = this
    const before = client.textVersion
    if (!this.shown.has(editor) && this.versions.get(editor) !== before)
      throw new Error("An editor in the background has missed changes")
    try {
      apply()
      this.astray.delete(editor)
    } catch (error) {
      // In conflict the client takes the text all the same.
      if (client.textVersion === before) this.astray.add(editor)
      throw error
    } finally {
      if (client.textVersion !== before) {
        this.versions.set(editor, client.textVersion)
        markPending(this.path, this.client.dirty)
        this.updateEditors()
        this.announceText(changes)
      }
    }
  }

  /** Resolves when everything typed in an editor is in the text. */
  async settle(editor: QzEditor) {
    await editor.whenDocumentSettled()
    if (this.facts.isReadOnly || !this.astray.has(editor)) return
    const text = await editor.getContent()
    this.edit(editor, () => this.client.edit(text))
  }

  /** The editors may live on; the client's last edits still go to the host. */
  dispose() {
    clearTimeout(this.previewTimer)
    this.shown.clear()
    markPending(this.path, false)
    this.client.dispose()
  }
}
