import {closeCompletion} from "@codemirror/autocomplete"
import {isolateHistory} from "@codemirror/commands"
import {EditorState, type Extension, type Transaction} from "@codemirror/state"
import {EditorView, type ViewUpdate} from "@codemirror/view"
import {withLineFeeds} from "../../packages/core"
import type {ProposedEdit} from "../agent/proposals"
import {createFormatCommand, fixUndoSelection, runCellCommand} from "../commands"
import type {EditorContext, NestedEditor} from "../context"
import {
  askingNobody,
  isCommandEnabled,
  type MarkdownBlock,
  MarkdownParser,
  normalizeSyntaxOptions,
  parseWikiDocument,
  resolveWikiAnchor,
  type SyntaxOptions,
} from "../markdown"
import {MarkdownBlockIndex, type MarkdownIndex} from "../markdown/block-index"
import {readBlocks} from "../markdown/block-index/compute"
import type {GridPosition} from "../markdown/tables"
import {insertPluginFile, insertReference, type LinkKind, openLinkDialog} from "../menus"
import type {ChangeCallback, DocumentPlugin, EditorMode, EditorOptions, EditorPreferences} from "../options"
import {getMarkdownShortcutBindings, type ShortcutOverrides} from "../shortcuts"
import {
  belowFrontMatter,
  codeContextAt,
  draftMaskedDocument,
  frontMatterMaskedDocument,
  isComposing,
  isDragging,
  refreshVisualEffect,
  setComposing,
  setDragging,
  setSourceRange,
  sourceRangeOf,
  syntaxOptionsFacet,
  type TextRange,
  visualModeFacet,
} from "../syntax"
import {RawText} from "../syntax/raw-text"
import {focusedTable, followTheme, holdInPlace} from "../visual"
import {TextEditor} from "../visual/text-editor"
import {ComposedText} from "./composed-text"
import {composition} from "./composition"
import {EditorConfiguration} from "./configuration"
import {editorExtensions} from "./extensions"
import {showIndexFailure} from "./index-failure"
import {randomId} from "./random-id"
import type {EditorSnapshot} from "./snapshot"
import {isCaretVisible} from "./visibility"

const defaultPlantumlServer = "https://www.plantuml.com/plantuml"

/** The text as its blocks are read: what is half typed hides nothing below it. */
const indexedText = (state: EditorState) => frontMatterMaskedDocument(state, draftMaskedDocument(state))

/** Commands that ask for an address. */
const linkDialogs: Readonly<Record<string, LinkKind>> = {"inline.link": "link", "inline.image": "image"}

/** Editors that exist inside another one. */
export interface NestedRole {
  /** Never counts as the editor that the user works in. */
  auxiliary?: boolean
  /** The small editor in the empty line below the last block. */
  tailEditor?: boolean
  /** Shows what somebody proposes, and fetches nothing for it. */
  asksNobody?: boolean
}

/**
 * A view that shows Markdown text and can be switched between modes, themes and preferences at any time. What is
 * asked for while an input method composes waits until it has finished.
 */
export abstract class EditorSurface extends TextEditor<ProposedEdit> implements EditorContext {
  readonly composedText = new ComposedText()
  readonly view: EditorView
  parser: MarkdownParser
  syntaxOptions: SyntaxOptions
  preferences: EditorPreferences
  theme: string
  shortcutOverrides: ShortcutOverrides
  mode: EditorMode
  documentId: string
  documentPlugins: readonly DocumentPlugin[]
  plainTextPastePending = false

  protected deferredReadOnly?: boolean
  protected reconfigurePending = false
  protected readonly cleanups: (() => void)[] = []
  private readonly configuration: EditorConfiguration
  private readonly blockIndex = new MarkdownBlockIndex(
    () => this.onIndexed(),
    error => showIndexFailure(this.view.dom, error),
    () => this.view.dom.checkVisibility(),
  )
  private readonly compositionWaiters: (() => void)[] = []
  private lastBlocks?: {text: string; options: SyntaxOptions; blocks: readonly MarkdownBlock[]}

  constructor(
    readonly options: EditorOptions,
    protected readonly role: NestedRole = {},
  ) {
    super()
    const {element} = options
    this.mode = options.mode ?? "visual"
    this.documentId = options.documentId ?? randomId()
    this.readOnly = options.readOnly ?? false
    this.preferences = {...options.preferences}
    this.syntaxOptions = normalizeSyntaxOptions(this.preferences.syntaxOptions)
    this.parser = new MarkdownParser(this.syntaxOptions, role.asksNobody)
    this.theme = options.theme ?? "github-light"
    this.documentPlugins = options.documentPlugins ?? []
    this.shortcutOverrides = {...options.shortcutOverrides}
    this.configuration = new EditorConfiguration(this, role.tailEditor ?? false)
    this.view = new EditorView({
      parent: element,
      // An element outside a page has no root that styles could go to.
      root: element.isConnected ? undefined : element.ownerDocument,
      state: this.createState(RawText.read(options.content ?? "")),
      dispatchTransactions: (transactions, view) => this.apply(transactions, view),
    })
    this.followIndex()
  }

  protected abstract onUpdate(update: ViewUpdate): void
  /** More for every state. Called while the editor is being made. */
  protected abstract ownExtensions(): Extension
  /** A background result or its failure has arrived. */
  protected abstract onIndexed(): void
  /** Hands waiting change notices over. */
  protected abstract deliverChanges(): void
  protected abstract findNested(root: Element): NestedEditor | undefined
  protected abstract createNested(options: EditorOptions, role: NestedRole): NestedEditor

  get blockFolding() {
    return this.options.blockFolding
  }

  get referenceOptions() {
    return this.options.referenceOptions ?? {}
  }

  get sourceRange() {
    return sourceRangeOf(this.view.state)
  }

  get composing() {
    return isComposing(this.view.state)
  }

  set composing(composing) {
    if (composing === this.composing) return
    // What is composed is an undo step of its own.
    this.view.dispatch({effects: setComposing.of(composing), annotations: isolateHistory.of("full")})
  }

  get dragging() {
    return isDragging(this.view.state)
  }

  set dragging(dragging) {
    if (dragging !== this.dragging) this.view.dispatch({effects: setDragging.of(dragging)})
  }

  assertActive() {
    if (this.destroyed) throw new Error("QzEditor SDK instance has been destroyed")
  }

  /** Whether an input method composes, in the text or in an input of a widget. */
  get isComposing() {
    return this.composing || this.view.composing
  }

  get acceptsResults() {
    return !this.destroyed && !this.readOnly
  }

  whenComposed(): Promise<void> {
    return this.isComposing
      ? new Promise(resolve => this.compositionWaiters.push(resolve))
      : Promise.resolve()
  }

  private endWaiting() {
    for (const resolve of this.compositionWaiters.splice(0)) resolve()
  }

  abstract runHostTask(work: () => Promise<unknown>): Promise<void>
  abstract readonly tableContext: EditorContext["tableContext"]
  abstract rememberTableSelection(range: TextRange, markdown: string, cells: readonly GridPosition[]): void
  abstract clearTableSelection(): void

  async insertReference(kind: "file" | "heading") {
    this.assertActive()
    if (this.isReadOnly()) return
    await insertReference(this, kind)
  }

  async insertDocumentPlugin(id: string): Promise<boolean> {
    this.assertActive()
    let isInserted = false
    await this.runHostTask(async () => {
      isInserted = await insertPluginFile(this, id)
    })
    return isInserted
  }

  setDocumentPlugins(plugins: readonly DocumentPlugin[]) {
    this.assertActive()
    this.flushCellInputs()
    this.documentPlugins = [...plugins]
    this.visualGeneration++
    this.refreshVisual()
  }

  protected createState(text: RawText, snapshot?: EditorSnapshot): EditorState {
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
            this.ownExtensions(),
          ],
        },
        text,
        snapshot,
      ),
    })
    const caret = snapshot || !state.facet(visualModeFacet) ? undefined : belowFrontMatter(state, 0)
    return caret === undefined ? state : state.update({selection: {anchor: caret}}).state
  }

  private apply(given: readonly Transaction[], view: EditorView) {
    const transactions = this.mode === "visual" && !this.composing ? fixUndoSelection(given) : given
    for (const transaction of transactions) this.blockIndex.update(transaction)
    view.update(transactions)
    this.followIndex()
  }

  setMode(mode: EditorMode) {
    this.assertActive()
    this.flushCellInputs()
    if (mode === this.mode && !this.sourceRange) return
    this.mode = mode
    if (this.sourceRange) this.view.dispatch({effects: setSourceRange.of(null)})
    this.reconfigure()
    // The caret may stand in what doesn't show here.
    if (mode === "visual") this.view.dispatch({selection: this.view.state.selection})
  }

  setReadOnly(readOnly: boolean) {
    this.assertActive()
    const changes = readOnly !== this.readOnly
    this.deferredReadOnly = this.isComposing && changes ? readOnly : undefined
    if (this.isComposing || !changes) return
    this.flushCellInputs()
    this.readOnly = readOnly
    this.reconfigure()
  }

  /** Resolves when the theme is applied. */
  async setTheme(theme: string) {
    this.assertActive()
    this.theme = theme
    if (this.isComposing) await this.whenComposed()
    if (this.destroyed) return
    // All at once: whatever is measured from here on makes the browser apply the new colours to the whole page.
    this.view.dom.dataset.documentTheme = theme
    this.configuration.followTheme()
    this.view.dispatch({})
    followTheme(this.view)
    for (const root of this.view.dom.querySelectorAll(".cm-editor")) this.findNested(root)?.setTheme(theme)
  }

  updatePreferences(patch: Partial<EditorPreferences>) {
    this.assertActive()
    this.flushCellInputs()
    this.preferences = {...this.preferences, ...patch}
    if (patch.selectionMenu === false) this.hideMenus()
    if (patch.syntaxOptions) this.setSyntaxOptions(normalizeSyntaxOptions(patch.syntaxOptions))
    this.reconfigure()
  }

  private setSyntaxOptions(options: SyntaxOptions) {
    if (JSON.stringify(options) === JSON.stringify(this.syntaxOptions)) return
    this.syntaxOptions = options
    this.parser = new MarkdownParser(options, this.role.asksNobody)
    this.forget()
  }

  setShortcutOverrides(overrides: ShortcutOverrides) {
    this.assertActive()
    this.flushCellInputs()
    this.shortcutOverrides = {...overrides}
    this.reconfigure()
  }

  getShortcutBindings(): Record<string, string> {
    return getMarkdownShortcutBindings(this.shortcutOverrides)
  }

  protected reconfigure() {
    if (this.isComposing) {
      this.reconfigurePending = true
      return
    }
    this.flushCellInputs()
    if (this.isReadOnly() || this.preferences.autocompletion === false) closeCompletion(this.view)
    this.reconfigurePending = false
    this.visualGeneration++
    this.view.dispatch({effects: [this.configuration.reconfigured, refreshVisualEffect.of()]})
  }

  /** Called when a composition has ended, in the text or in an input of a widget. */
  finishComposition() {
    // The framework reads the text that the composition leaves first: a transaction before that would undo it.
    queueMicrotask(() => {
      if (!this.destroyed) this.composing = false
    })
    setTimeout(() => {
      if (this.destroyed || this.isComposing) return
      this.flushCellInputs()
      this.deliverChanges()
      this.applyDeferredReadOnly()
      if (this.reconfigurePending) this.reconfigure()
      else this.refreshVisual()
      this.endWaiting()
    })
  }

  protected applyDeferredReadOnly() {
    const readOnly = this.deferredReadOnly
    this.deferredReadOnly = undefined
    if (readOnly === undefined || readOnly === this.readOnly) return
    this.readOnly = readOnly
    this.reconfigurePending = true
  }

  /** Lets inputs inside widgets write what was typed into the document. */
  protected flushCellInputs() {
    if (this.isComposing) return
    for (const input of this.view.dom.querySelectorAll(
      "[data-qz-table],[data-qz-front-matter],.qz-virtual-tail",
    ))
      input.dispatchEvent(new CustomEvent("qz-editor-flush-input"))
  }

  protected hideMenus() {
    this.view.dom.dispatchEvent(new CustomEvent("qz-block-actions-hide"))
  }

  refreshVisual(keepCaretVisible = false) {
    this.assertActive()
    // While the view is being made, its parts may ask already.
    if (!this.view || this.isComposing || this.dragging) return
    const {view} = this
    const keepsCaret = keepCaretVisible && isCaretVisible(view)
    const scroll = keepsCaret ? [EditorView.scrollIntoView(view.state.selection.main.head, {yMargin: 0})] : []
    view.dispatch({effects: [refreshVisualEffect.of(), ...scroll]})
  }

  /** Has the text that shows indexed in the background where it is a long one. */
  protected followIndex() {
    const {state} = this.view
    if (state.facet(visualModeFacet) && !isComposing(state))
      this.blockIndex.get(indexedText(state), state.facet(syntaxOptionsFacet))
  }

  visualDocument(state: EditorState): MarkdownIndex | undefined {
    return this.blockIndex.find(indexedText(state), state.facet(syntaxOptionsFacet))
  }

  currentVisualDocument(): MarkdownIndex | undefined {
    return this.view && this.visualDocument(this.view.state)
  }

  cachedBlocks(text: string): readonly MarkdownBlock[] {
    const options = this.syntaxOptions
    if (this.lastBlocks?.text !== text || this.lastBlocks.options !== options)
      this.lastBlocks = {text, options, blocks: readBlocks(text, options)}
    return this.lastBlocks.blocks
  }

  getPlantumlServer() {
    return this.preferences.plantumlServer || defaultPlantumlServer
  }

  createReadOnlyPreview(element: HTMLElement, content: string): NestedEditor {
    const {theme, referenceOptions, documentPlugins} = this
    const syntaxOptions = askingNobody(this.syntaxOptions, content)
    const preferences = {...this.preferences, syntaxOptions, autocompletion: false}
    return this.createNested(
      {element, content, readOnly: true, theme, preferences, referenceOptions, documentPlugins},
      {auxiliary: true, asksNobody: true},
    )
  }

  createTailEditor(element: HTMLElement, onChange: ChangeCallback): NestedEditor {
    const {preferences, theme, documentPlugins, shortcutOverrides} = this
    return this.createNested(
      {
        ...this.options,
        element,
        content: "",
        mode: "visual",
        readOnly: false,
        preferences,
        theme,
        documentPlugins,
        shortcutOverrides,
        onChange,
        onChangeSet: undefined,
      },
      {auxiliary: true, tailEditor: true},
    )
  }

  runCommand(id: string): boolean {
    this.assertActive()
    if (this.isReadOnly() || this.isComposing || !isCommandEnabled(this.syntaxOptions, id)) return false
    const table = focusedTable(this.view)
    if (table && !(table.open && linkDialogs[id])) return runCellCommand(table, id)
    const tail = this.view.dom.ownerDocument.activeElement?.closest(".qz-tail-editor")
    const nested = tail && tail !== this.view.dom && this.view.dom.contains(tail) && this.findNested(tail)
    if (nested) return nested.runCommand(id)
    const dialog = linkDialogs[id]
    if (dialog) openLinkDialog(this, dialog)
    return dialog !== undefined || createFormatCommand(id)(this.view)
  }

  replaceRange(from: number, to: number, text: string, expected?: string): boolean {
    this.assertActive()
    const {state} = this.view
    if (this.isReadOnly() || from < 0 || from > to || to > state.doc.length) return false
    if (expected !== undefined && state.sliceDoc(from, to) !== expected) return false
    this.view.dispatch({changes: {from, to, insert: withLineFeeds(text)}, userEvent: "input"})
    return true
  }

  private isPosition(...positions: number[]) {
    const {length} = this.view.state.doc
    return positions.every(position => Number.isInteger(position) && position >= 0 && position <= length)
  }

  jumpToPosition(position: number) {
    this.assertActive()
    if (!this.isPosition(position)) return
    this.view.dispatch({
      selection: {anchor: position},
      effects: EditorView.scrollIntoView(position, {y: "start", yMargin: 12}),
    })
    this.view.focus()
  }

  navigateToHeading(target: string): boolean {
    this.assertActive()
    const document = parseWikiDocument(this.view.state.doc.toString())
    const {status, from} = resolveWikiAnchor(document, target, true)
    if (status === "unresolved") return false
    this.jumpToPosition(from)
    return true
  }

  getSelectionRange() {
    this.assertActive()
    const {anchor, head} = this.view.state.selection.main
    return {anchor, head}
  }

  restoreSelectionRange({anchor, head}: {anchor: number; head: number}): boolean {
    this.assertActive()
    if (!this.isPosition(anchor, head)) return false
    this.view.dispatch({selection: {anchor, head}})
    return true
  }

  revealSource(from: number, to: number) {
    const code = codeContextAt(this.view.state, from)
    const isWhole = code?.fenced && code.node.from === from && code.node.to === to
    this.view.dispatch({
      selection: {anchor: isWhole ? code.from : from},
      effects: [setSourceRange.of({from, to}), refreshVisualEffect.of(), holdInPlace(this.view, from)],
    })
    this.view.focus()
  }

  revealSourceSelection(from: number, to: number): boolean {
    this.assertActive()
    if (!this.isPosition(from, to) || from > to) return false
    this.view.dispatch({
      selection: {anchor: from, head: to},
      effects: [
        setSourceRange.of({from, to}),
        refreshVisualEffect.of(),
        EditorView.scrollIntoView(from, {y: "center"}),
      ],
    })
    this.view.focus()
    return true
  }

  focus() {
    this.assertActive()
    // The page's selection follows the one of the editor only when that is set.
    this.view.dispatch({selection: this.view.state.selection})
    this.view.focus()
  }

  /** Moves the editor to another place in the page. */
  attachTo(element: HTMLElement) {
    this.assertActive()
    element.append(this.view.dom)
    this.view.requestMeasure()
  }

  destroy() {
    if (this.destroyed) return
    closeCompletion(this.view)
    this.hideMenus()
    this.deliverChanges()
    this.destroyed = true
    this.blockIndex.destroy()
    for (const cleanup of this.cleanups) cleanup()
    this.view.destroy()
    this.endWaiting()
  }
}
