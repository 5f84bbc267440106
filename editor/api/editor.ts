import {closeCompletion} from "@codemirror/autocomplete"
import {historyField} from "@codemirror/commands"
import type {Transaction} from "@codemirror/state"
import type {ViewUpdate} from "@codemirror/view"
import type {NestedEditor} from "../context"
import {keyboardOf} from "../keyboard"
import {MarkdownBlockIndex} from "../markdown/block-index"
import type {ChangeCallback, ChangeSetCallback, EditorOptions} from "../options"
import {isElement} from "../page-nodes"
import {reportError} from "../report-error"
import {hardBreaksField} from "../syntax"
import {isSynchronization, RawText} from "../syntax/raw-text"
import {focusVirtualTail} from "../visual"
import {ChangeNotices} from "./change-notices"
import {endLostComposition, guardComposition} from "./composition"
import {textDigest} from "./digest"
import {DocumentAgent} from "./document-agent"
import {exportHtml} from "./export-html"
import {buildEditorOutline, type EditorOutlineNode} from "./outline"
import {nextTask, PendingWork} from "./pending-work"
import {editorMarker, editorRegistry} from "./registry"
import {BindingRevision} from "./revisions"
import {createSnapshot, type EditorSnapshot, validateSnapshot} from "./snapshot"
import type {NestedRole} from "./surface"

const inputTimeout = 10_000
const outlinePause = 200

/** Ties an editor to a document of the application. */
export interface DocumentBinding {
  documentId: string
  /** The application's revision of the text. */
  revision?: number
  /** How the document was left; shown instead of loading `content` afresh. */
  state?: EditorSnapshot
  /** The file's text. Needed without `state`; beside it, the text that the state is brought to. */
  content?: string
  onChange?: ChangeCallback
  onChangeSet?: ChangeSetCallback
}

/** The visual Markdown editor: one document with its text, its undo history and its notices of every change. */
export class QzEditor extends DocumentAgent {
  /** Rises when the document becomes another one; results of work begun before are dropped. */
  private contentGeneration = 0
  private readonly binding = new BindingRevision()
  private failure?: {error: unknown}
  private readonly keepFailure = (error: unknown) => {
    this.failure = {error}
  }
  private readonly callbacks = new PendingWork(this.keepFailure)
  private readonly notices: ChangeNotices
  private readonly exports = new Set<AbortController>()
  private outlineTimer?: ReturnType<typeof setTimeout>

  constructor(options: EditorOptions, role: NestedRole = {}) {
    super(options, role)
    this.notices = new ChangeNotices(this, this.callbacks, this.keepFailure, options)
    const {dom} = this.view
    dom.dataset.qzEditor = editorMarker
    if (options.standalone) dom.dataset.qzStandalone = ""
    else editorRegistry.byRoot.set(dom, this)
    dom.addEventListener("focusin", this.becomeLastFocused)
    this.cleanups.push(guardComposition(this.view, this), () =>
      dom.removeEventListener("focusin", this.becomeLastFocused),
    )
    if (!role.auxiliary)
      this.cleanups.push(
        keyboardOf(dom.ownerDocument).serve({
          view: this.view,
          takeKeyboard: lost => this.takeKeyboard(lost),
        }),
      )
    this.notifyOutline()
  }

  protected findNested(root: Element) {
    return editorRegistry.byRoot.get(root)
  }

  protected createNested(options: EditorOptions, role: NestedRole): NestedEditor {
    return new QzEditor(options, role)
  }

  /** Whether the user works in this editor as a document of the window. */
  private get isMain() {
    return !this.role.auxiliary && !this.options.standalone
  }

  /** The caret comes back to the part of the text that it was in. */
  private takeKeyboard(lost?: Element) {
    if (!lost?.closest(".qz-virtual-tail") || !focusVirtualTail(this.view)) this.focus()
  }

  private readonly becomeLastFocused = () => {
    if (this.isMain) editorRegistry.lastFocused = this
  }

  // ---- Changes

  protected onUpdate(update: ViewUpdate) {
    if (update.docChanged) this.onTextChanged(update.transactions.filter(({docChanged}) => docChanged))
    if (update.focusChanged) {
      if (this.view.hasFocus && this.isMain) {
        this.becomeLastFocused()
        this.notifyOutline()
      }
      this.refreshSoon()
    }
  }

  private refreshSoon() {
    queueMicrotask(() => {
      if (!this.destroyed) this.refreshVisual()
    })
  }

  private onTextChanged(transactions: readonly Transaction[]) {
    this.endExports()
    for (const transaction of transactions) this.follow(transaction)
    this.binding.raise(this.documentId)
    this.notices.report(transactions.filter(transaction => !isSynchronization(transaction)))
    if (editorRegistry.outlineListeners.size) {
      clearTimeout(this.outlineTimer)
      this.outlineTimer = setTimeout(() => this.notifyOutline(), outlinePause)
    }
  }

  /** Whether a notice of the whole text may wait for further edits. */
  canDelay(text: RawText) {
    return !this.prepared && text.doc.length > MarkdownBlockIndex.backgroundThreshold
  }

  protected deliverChanges() {
    this.notices.flush()
  }

  setOnChange(callback?: ChangeCallback) {
    this.assertActive()
    this.notices.setOnChange(callback)
  }

  setOnChangeSet(callback?: ChangeSetCallback) {
    this.assertActive()
    this.notices.setOnChangeSet(callback)
  }

  // ---- The document

  /** Binds the editor to a document; throws and changes nothing when revision or state don't fit it. */
  bindDocument({documentId, revision, state, content, onChange, onChangeSet}: DocumentBinding) {
    this.assertActive()
    if (!documentId) throw new Error("Invalid document ID")
    if (revision !== undefined) this.binding.check(documentId, revision)
    if (state) {
      validateSnapshot(state, documentId)
      if (revision !== undefined && state.bindingRevision !== revision)
        throw new Error("Snapshot belongs to a stale document revision")
    }
    this.setDocumentId(documentId)
    this.setOnChange(onChange)
    this.setOnChangeSet(onChangeSet)
    this.binding.current = undefined
    if (state) {
      this.restoreState(state)
      // The file may hold another text than the snapshot, if only in its line breaks.
      if (content !== undefined) this.synchronizeContent(content)
    } else this.setContent(content ?? "")
    this.binding.bind(documentId, revision)
  }

  setDocumentId(documentId: string) {
    this.assertActive()
    if (!documentId) throw new Error("Invalid document ID")
    if (documentId === this.documentId) return
    this.notices.flush()
    this.documentId = documentId
    this.startAnew()
    this.notices.restart()
    this.binding.current = undefined
    this.refreshVisual()
  }

  private startAnew() {
    this.contentGeneration++
    this.endExports()
    this.revision++
    this.forget()
    this.callbacks.startAnew()
  }

  /** Replaces the document by another text, without undo history and without a notice. */
  setContent(content: string) {
    this.assertActive()
    this.show(RawText.read(content))
    this.hideMenus()
  }

  private show(text: RawText, snapshot?: EditorSnapshot) {
    closeCompletion(this.view)
    this.notices.flush()
    this.startAnew()
    this.callbacks.forget()
    this.failure = undefined
    this.applyDeferredReadOnly()
    this.reconfigurePending = false
    this.prepared = false
    this.view.setState(this.createState(text, snapshot))
    this.followIndex()
    if (snapshot) this.view.dispatch({effects: snapshot.state.scroll})
    this.notifyOutline()
  }

  /** The file's text with everything that was typed. */
  async getContent(): Promise<string> {
    this.assertActive()
    this.flushCellInputs()
    return this.text.raw
  }

  /** The document as HTML with its diagrams drawn. Fails when the text changes meanwhile. */
  async getHtml(): Promise<string> {
    this.assertActive()
    this.flushCellInputs()
    const exporting = new AbortController()
    this.exports.add(exporting)
    try {
      return await exportHtml(this, exporting.signal)
    } finally {
      this.exports.delete(exporting)
    }
  }

  private endExports() {
    for (const exporting of this.exports) exporting.abort(new Error("Document changed during export"))
  }

  getDocumentDigest(): string {
    this.assertActive()
    return textDigest(this.text.raw)
  }

  /** The document as it is left now; for `restoreState` of any editor in this page. */
  saveState(): EditorSnapshot {
    this.assertActive()
    this.flushCellInputs()
    const {view, documentId, revision} = this
    const {state, scrollDOM} = view
    return createSnapshot({
      documentId,
      revision,
      bindingRevision: this.binding.current,
      state: {
        text: this.text,
        selection: state.selection,
        hardBreaks: state.field(hardBreaksField),
        scroll: view.scrollSnapshot(),
      },
      history: state.field(historyField),
      scrollTop: scrollDOM.scrollTop,
      scrollLeft: scrollDOM.scrollLeft,
    })
  }

  restoreState(snapshot: EditorSnapshot) {
    this.assertActive()
    validateSnapshot(snapshot, this.documentId)
    this.show(snapshot.state.text, snapshot)
  }

  // ---- Handing the text over

  /**
   * Finishes all input and freezes the editor, so that the application can work with the text.
   * `resume` lets the user go on; so does another content.
   */
  async prepare(): Promise<string> {
    this.assertActive()
    const generation = this.contentGeneration
    const assertUnchanged = () => {
      this.assertActive()
      if (generation !== this.contentGeneration) throw new Error("Document changed during prepare")
    }
    if (this.isComposing) await this.endComposition()
    assertUnchanged()
    this.flushCellInputs()
    this.notices.flush()
    this.prepared = true
    this.reconfigure()
    while (!this.callbacks.isEmpty) await this.callbacks.settled()
    assertUnchanged()
    const {failure} = this
    if (failure) {
      this.failure = undefined
      this.resume()
      throw failure.error
    }
    return this.getContent()
  }

  resume() {
    this.assertActive()
    if (!this.prepared) return
    this.prepared = false
    this.reconfigure()
  }

  private async endComposition() {
    const {dom, contentDOM} = this.view
    const {activeElement} = dom.ownerDocument
    const input = isElement(activeElement) && dom.contains(activeElement) ? activeElement : contentDOM
    input.blur()
    await nextTask()
    if (this.isComposing) endLostComposition(input)
    await nextTask()
    if (this.isComposing) throw new Error("Finish input composition before continuing")
  }

  /** Resolves when all input is in the text, every notice was delivered and answered, and no composition runs. */
  async whenDocumentSettled(): Promise<void> {
    this.assertActive()
    this.flushCellInputs()
    const deadline = Date.now() + inputTimeout
    while (this.notices.isQueued || !this.callbacks.isEmpty || this.isComposing) {
      if (Date.now() > deadline) throw new Error("Document input has not settled")
      await new Promise(resolve => setTimeout(resolve, 16))
      this.assertActive()
    }
    if (this.failure) throw this.failure.error
  }

  async runHostTask(work: () => Promise<unknown>) {
    const run = async () => {
      try {
        await work()
      } catch (error) {
        if (this.destroyed) return
        reportError(this.view.dom, error)
        // Who waits for the whole text must not take it for complete.
        if (this.prepared) throw error
      }
    }
    await this.callbacks.track(run()).catch(() => {})
  }

  // ---- The outline

  getOutline(): EditorOutlineNode {
    this.assertActive()
    return buildEditorOutline(this.currentVisualDocument()?.blocks ?? this.cachedBlocks(this.text.text))
  }

  protected onIndexed() {
    this.refreshVisual(true)
    this.notifyOutline()
  }

  private notifyOutline() {
    const listeners = editorRegistry.outlineListeners
    if (!this.isMain || this.mode !== "visual" || this.destroyed || !listeners.size) return
    const index = this.visualDocument(this.view.state)
    if (!index) return
    const outline = buildEditorOutline(index.blocks)
    for (const listener of listeners) listener(outline, this)
  }

  override focus() {
    if (!this.options.standalone) editorRegistry.lastFocused = this
    super.focus()
  }

  override destroy() {
    if (this.destroyed) return
    clearTimeout(this.outlineTimer)
    super.destroy()
    this.startAnew()
    if (editorRegistry.lastFocused === this) editorRegistry.lastFocused = undefined
  }
}

export const createQzEditor = (options: EditorOptions) => new QzEditor(options)
