import {closeCompletion} from "@codemirror/autocomplete"
import {historyField} from "@codemirror/commands"
import {EditorState, type Transaction} from "@codemirror/state"
import {EditorView, type ViewUpdate} from "@codemirror/view"
import {failure} from "../../packages/core"
import {fixUndoSelection} from "../commands"
import type {EditorContext} from "../context"
import {keyboardOf} from "../keyboard"
import {insertPluginFile, insertReference} from "../menus"
import type {ChangeCallback, ChangeSetCallback, EditorOptions} from "../options"
import {reportError} from "../report-error"
import {belowFrontMatter, hardBreaksField, visualModeFacet} from "../syntax"
import {isSynchronization, RawText} from "../syntax/raw-text"
import {focusVirtualTail} from "../visual"
import {pageCard} from "../visual/proposals"
import {composition, guardComposition} from "./composition"
import {textDigest} from "./digest"
import {DocumentAgent} from "./document-agent"
import {exportHtml} from "./export-html"
import {editorExtensions} from "./extensions"
import {type NestedRole, readOnlyPreview, tailLine} from "./nested"
import {buildEditorOutline, type EditorOutlineNode} from "./outline"
import {OutlineNotices} from "./outline-notices"
import {editorMarker, editorRegistry} from "./registry"
import {BindingRevision} from "./revisions"
import {createSnapshot, type EditorSnapshot, validateSnapshot} from "./snapshot"

const inputTimeout = 10_000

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
export class QzEditor extends DocumentAgent implements EditorContext {
  readonly view: EditorView
  private readonly outline = new OutlineNotices(this)
  private readonly exports = new Set<AbortController>()
  private readonly binding = new BindingRevision()
  /** Rises when the document becomes another one; results of work begun before are dropped. */
  private contentGeneration = 0
  private readonly cleanups: (() => void)[]

  constructor(options: EditorOptions, role: NestedRole = {}) {
    super(options, role)
    const {element} = options
    this.blocks.onRead = () => {
      this.refreshVisual(true)
      this.tellOutline()
    }
    this.view = new EditorView({
      parent: element,
      // An element outside a page has no root that styles could go to.
      root: element.isConnected ? undefined : element.ownerDocument,
      state: this.createState(RawText.read(options.content ?? "")),
      dispatchTransactions: (transactions, view) => this.apply(transactions, view),
    })
    this.blocks.follow(this.view.state)
    this.cleanups = this.joinPage()
    this.tellOutline()
  }

  /** Answers what ends it. */
  private joinPage(): (() => void)[] {
    const {view, options, becomeLastFocused} = this
    const {dom} = view
    dom.dataset.qzEditor = editorMarker
    if (options.standalone) dom.dataset.qzStandalone = ""
    else editorRegistry.byRoot.set(dom, this)
    dom.addEventListener("focusin", becomeLastFocused)
    const takeKeyboard = (lost?: Element) => this.takeKeyboard(lost)
    return [
      guardComposition(view, this.composition),
      () => dom.removeEventListener("focusin", becomeLastFocused),
      this.role.auxiliary ? () => {} : keyboardOf(dom.ownerDocument).serve({view, takeKeyboard}),
    ]
  }

  private createState(text: RawText, snapshot?: EditorSnapshot): EditorState {
    const state = EditorState.create({
      doc: text.doc,
      selection: snapshot?.state.selection,
      extensions: editorExtensions(
        {
          editor: this,
          isTail: this.role.tailEditor ?? false,
          isNested: this.role.auxiliary ?? false,
          configuration: this.configuration.extension,
          listeners: [
            EditorView.updateListener.of(update => this.onUpdate(update)),
            composition(this),
            this.proposals(pageCard),
          ],
        },
        text,
        snapshot,
      ),
    })
    const caret = snapshot || !state.facet(visualModeFacet) ? undefined : belowFrontMatter(state, 0)
    return caret === undefined ? state : state.update({selection: {anchor: caret}}).state
  }

  /** Whether the user works in this editor as a document of the window. */
  private get isMain() {
    return !this.role.auxiliary && !this.options.standalone
  }

  private readonly becomeLastFocused = () => {
    if (this.isMain) editorRegistry.lastFocused = this
  }

  /** The caret comes back to the part of the text that it was in. */
  private takeKeyboard(lost?: Element) {
    if (!lost?.closest(".qz-virtual-tail") || !focusVirtualTail(this.view)) this.focus()
  }

  // ---- Changes

  private apply(given: readonly Transaction[], view: EditorView) {
    const transactions = this.mode === "visual" && !this.composing ? fixUndoSelection(given) : given
    for (const transaction of transactions) this.blocks.update(transaction)
    view.update(transactions)
    this.blocks.follow(view.state)
  }

  private onUpdate(update: ViewUpdate) {
    if (update.docChanged) this.onTextChanged(update.transactions.filter(({docChanged}) => docChanged))
    if (!update.focusChanged) return
    if (this.view.hasFocus && this.isMain) {
      this.becomeLastFocused()
      this.tellOutline()
    }
    queueMicrotask(() => {
      if (!this.destroyed) this.refreshVisual()
    })
  }

  private onTextChanged(transactions: readonly Transaction[]) {
    this.endExports()
    for (const transaction of transactions) this.follow(transaction)
    this.binding.raise(this.documentId)
    this.handover.notices.report(transactions.filter(transaction => !isSynchronization(transaction)))
    if (this.isMain) this.outline.tellSoon()
  }

  setOnChange(callback?: ChangeCallback) {
    this.assertActive()
    this.handover.notices.setOnChange(callback)
  }

  setOnChangeSet(callback?: ChangeSetCallback) {
    this.assertActive()
    this.handover.notices.setOnChangeSet(callback)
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
    this.handover.notices.flush()
    this.documentId = documentId
    this.startAnew()
    this.handover.notices.restart()
    this.binding.current = undefined
    this.refreshVisual()
  }

  private startAnew() {
    this.contentGeneration++
    this.endExports()
    this.revision++
    this.forget()
    this.handover.startAnew()
  }

  /** Replaces the document by another text, without undo history and without a notice. */
  setContent(content: string) {
    this.assertActive()
    this.show(RawText.read(content))
    this.hideMenus()
  }

  private show(text: RawText, snapshot?: EditorSnapshot) {
    closeCompletion(this.view)
    this.handover.notices.flush()
    this.startAnew()
    this.handover.reset()
    this.applyDeferredReadOnly()
    this.reconfigurePending = false
    this.prepared = false
    this.view.setState(this.createState(text, snapshot))
    this.blocks.follow(this.view.state)
    if (snapshot) this.view.dispatch({effects: snapshot.state.scroll})
    this.tellOutline()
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
    for (const exporting of this.exports) exporting.abort(failure("changedDuringExport"))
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
    const {composition, handover} = this
    if (composition.isRunning) await composition.end()
    assertUnchanged()
    this.flushCellInputs()
    handover.notices.flush()
    this.prepared = true
    this.reconfigure()
    await handover.settled()
    assertUnchanged()
    try {
      handover.assertSuccess()
    } catch (error) {
      handover.forgetFailure()
      this.resume()
      throw error
    }
    return this.getContent()
  }

  resume() {
    this.assertActive()
    if (!this.prepared) return
    this.prepared = false
    this.reconfigure()
  }

  /** Resolves when all input is in the text, every notice was delivered and answered, and no composition runs. */
  async whenDocumentSettled(): Promise<void> {
    this.assertActive()
    this.flushCellInputs()
    const deadline = performance.now() + inputTimeout
    while (!this.handover.isSettled || this.isComposing) {
      if (performance.now() > deadline) throw new Error("Document input has not settled")
      await new Promise(resolve => setTimeout(resolve, 16))
      this.assertActive()
    }
    this.handover.assertSuccess()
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
    await this.handover.track(run()).catch(() => {})
  }

  getOutline(): EditorOutlineNode {
    this.assertActive()
    return buildEditorOutline(this.currentVisualDocument()?.blocks ?? this.cachedBlocks(this.text.text))
  }

  private tellOutline() {
    if (this.isMain) this.outline.tell()
  }

  createReadOnlyPreview(element: HTMLElement, content: string) {
    return new QzEditor(...readOnlyPreview(this, element, content))
  }

  createTailEditor(element: HTMLElement, onChange: ChangeCallback) {
    return new QzEditor(...tailLine(this, element, onChange))
  }

  // ---- Commands, and places in the text

  async insertReference(kind: "file" | "heading") {
    this.assertActive()
    if (!this.isReadOnly()) await insertReference(this, kind)
  }

  async insertDocumentPlugin(id: string): Promise<boolean> {
    this.assertActive()
    let isInserted = false
    await this.runHostTask(async () => {
      isInserted = await insertPluginFile(this, id)
    })
    return isInserted
  }

  override focus() {
    if (!this.options.standalone) editorRegistry.lastFocused = this
    super.focus()
  }

  /** Moves the editor to another place in the page. */
  attachTo(element: HTMLElement) {
    this.assertActive()
    element.append(this.view.dom)
    this.view.requestMeasure()
  }

  destroy() {
    if (this.destroyed) return
    this.outline.end()
    closeCompletion(this.view)
    this.hideMenus()
    this.handover.notices.flush()
    this.destroyed = true
    this.blocks.destroy()
    for (const cleanup of this.cleanups) cleanup()
    this.view.destroy()
    this.composition.release()
    this.startAnew()
    if (editorRegistry.lastFocused === this) editorRegistry.lastFocused = undefined
  }
}

export const createQzEditor = (options: EditorOptions) => new QzEditor(options)
