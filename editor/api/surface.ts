/*
 * Keeps the settings of a Markdown editor and carries changes to them into the live CodeMirror
 * view. A typical setter refuses a destroyed editor, lets widget inputs write what they hold,
 * stores the new value and calls reconfigure, which redraws in a single transaction. While an
 * input method composes, reconfiguring and read-only changes are only noted, and catchUp performs
 * them once it ends. Finding blocks, moving through the text and running commands are passed on to
 * helpers that get this object or its view.
 */
import {closeCompletion} from "@codemirror/autocomplete"
import type {EditorState} from "@codemirror/state"
import {PLANTUML_SERVER} from "../../config/plantuml"
import {withLineFeeds} from "../../packages/core"
import type {ProposedEdit} from "../agent/proposals"
import {MarkdownParser, normalizeSyntaxOptions, type SyntaxOptions} from "../markdown"
import {MarkdownBlockIndex} from "../markdown/block-index"
import type {DocumentPlugin, EditorMode, EditorOptions, EditorPreferences} from "../options"
import {getMarkdownShortcutBindings, type ShortcutOverrides} from "../shortcuts"
import {isDragging, refreshVisualEffect, setDragging, setSourceRange, sourceRangeOf} from "../syntax"
import type {RawText} from "../syntax/raw-text"
import {followTheme, holdLine} from "../visual"
import {TextEditor} from "../visual/text-editor"
import {Composition} from "./composition"
import {EditorConfiguration} from "./configuration"
import {Handover} from "./handover"
import type {NestedRole} from "./nested"
import * as places from "./places"
import {editorRegistry} from "./registry"
import {runCommand} from "./run-command"
import {TextBlocks} from "./text-blocks"
import {isCaretVisible} from "./visibility"

/** Widgets with inputs of their own. */
const writtenWidgets = "[data-qz-table],[data-qz-front-matter],.qz-virtual-tail"

/**
 * Markdown text that shows and is written in. It can be switched between modes, themes and preferences at any time;
 * what is asked for while an input method composes waits until it has finished.
 */
export abstract class EditorSurface extends TextEditor<ProposedEdit> {
  parser: MarkdownParser
  syntaxOptions: SyntaxOptions
  preferences: EditorPreferences
  theme: string
  shortcutOverrides: ShortcutOverrides
  mode: EditorMode
  documentId: string
  documentPlugins: readonly DocumentPlugin[]
  plainTextPastePending = false

  /**
   * Set when reconfigure is called during a composition, or when a deferred read-only change is
   * applied; catchUp acts on it.
   */
  protected reconfigurePending = false
  protected readonly configuration: EditorConfiguration
  protected readonly composition = new Composition(this, () => this.catchUp())
  /**
   * Field initializers run before the constructor body. This one only wraps the editor in
   * closures, so the view is looked up when they are called.
   */
  protected readonly blocks = new TextBlocks(this)
  protected readonly handover: Handover
  /**
   * Undefined means that nothing waits; false is a real request to become writable.
   */
  private deferredReadOnly?: boolean

  constructor(
    readonly options: EditorOptions,
    protected readonly role: NestedRole,
  ) {
    super()
    this.mode = options.mode ?? "visual"
    this.documentId = options.documentId ?? crypto.randomUUID()
    this.readOnly = options.readOnly ?? false
    // A copy, so that later changes to the host's object don't reach the editor unnoticed.
    // updatePreferences replaces this object too and leaves the old one as it was.
    this.preferences = {...options.preferences}
    this.syntaxOptions = normalizeSyntaxOptions(this.preferences.syntaxOptions)
    this.parser = new MarkdownParser(this.syntaxOptions, role.asksNobody)
    this.theme = options.theme ?? "github-light"
    this.documentPlugins = options.documentPlugins ?? []
    this.shortcutOverrides = {...options.shortcutOverrides}
    this.handover = new Handover(this, options)
    this.configuration = new EditorConfiguration(this, role.tailEditor ?? false)
  }

  assertActive() {
    if (this.destroyed) throw new Error("QzEditor SDK instance has been destroyed")
  }

  get acceptsResults() {
    return !this.destroyed && !this.readOnly
  }

  /** Whether a notice of the whole text may wait for further edits. */
  canDelay(text: RawText) {
    return !this.prepared && text.doc.length > MarkdownBlockIndex.backgroundThreshold
  }

  // ---- What an input method composes

  get composing() {
    return this.composition.isKnown
  }

  set composing(composing) {
    this.composition.isKnown = composing
  }

  get isComposing() {
    return this.composition.isRunning
  }

  whenComposed(): Promise<void> {
    return this.composition.whenOver()
  }

  finishComposition() {
    this.composition.finish()
  }

  /** Does what has waited for the end of a composition. */
  private catchUp() {
    // The order matters: cell inputs write their text first, so that the notices flushed next can
    // include it, and while the old read-only value still holds. Applying the deferred value may
    // set reconfigurePending, so that flag is looked at last.
    this.flushCellInputs()
    this.handover.notices.flush()
    this.applyDeferredReadOnly()
    // A refresh asked for during the composition returned without doing anything, so one is made
    // here in any case; reconfigure already contains it.
    if (this.reconfigurePending) this.reconfigure()
    else this.refreshVisual()
  }

  /** Lets inputs inside widgets write what was typed into the document. */
  flushCellInputs() {
    // Nothing is lost by returning here, because catchUp calls this again when the composition is
    // over.
    if (this.isComposing) return
    // The event doesn't bubble, so each widget must get its own. Listeners run before
    // dispatchEvent returns, which lets callers go on with what they wrote, and the list is a
    // fixed one that stays intact if widgets are redrawn meanwhile.
    for (const input of this.view.dom.querySelectorAll(writtenWidgets))
      input.dispatchEvent(new CustomEvent("qz-editor-flush-input"))
  }

  // ---- Modes, themes and preferences

  get blockFolding() {
    return this.options.blockFolding
  }

  get referenceOptions() {
    return this.options.referenceOptions ?? {}
  }

  getPlantumlServer() {
    return this.preferences.plantumlServer || PLANTUML_SERVER
  }

  setMode(mode: EditorMode) {
    this.assertActive()
    this.flushCellInputs()
    // Asking for the current mode still has an effect while a block is open as source:
    // setMode("visual") in visual mode closes that block again.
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
    // The last request wins. If a writable editor gets true and then false during one composition,
    // the second call finds no change and clears the waiting true, so nothing happens at the end.
    this.deferredReadOnly = this.isComposing && changes ? readOnly : undefined
    if (this.isComposing || !changes) return
    // Done before the switch, so that what was typed in a cell is written while the editor still
    // takes changes.
    this.flushCellInputs()
    this.readOnly = readOnly
    this.reconfigure()
  }

  protected applyDeferredReadOnly() {
    const readOnly = this.deferredReadOnly
    this.deferredReadOnly = undefined
    if (readOnly === undefined || readOnly === this.readOnly) return
    this.readOnly = readOnly
    // Only flagged, not carried out: catchUp comes to the flag next and so reconfigures once, even
    // if other settings have waited as well.
    this.reconfigurePending = true
  }

  /** Resolves when the theme is applied. */
  async setTheme(theme: string) {
    this.assertActive()
    this.theme = theme
    if (this.isComposing) await this.whenComposed()
    // The editor may have been destroyed during the wait. That is no mistake of the caller any
    // more, so this returns quietly where the check at the start throws.
    if (this.destroyed) return
    // All at once: whatever is measured from here on makes the browser apply the new colours to the whole page.
    this.view.dom.dataset.documentTheme = theme
    this.configuration.followTheme()
    this.view.dispatch({})
    followTheme(this.view)
    // Nested editors are found by their roots; a root without a registered editor is passed over.
    // Their own setTheme is not awaited, so the promise returned here covers this editor alone.
    for (const root of this.view.dom.querySelectorAll(".cm-editor"))
      editorRegistry.byRoot.get(root)?.setTheme(theme)
  }

  updatePreferences(patch: Partial<EditorPreferences>) {
    this.assertActive()
    this.flushCellInputs()
    // The merge is shallow: a patch with syntaxOptions replaces them as a whole, and options it
    // leaves out are not taken from the old ones.
    this.preferences = {...this.preferences, ...patch}
    if (patch.selectionMenu === false) this.hideMenus()
    if (patch.syntaxOptions) this.setSyntaxOptions(normalizeSyntaxOptions(patch.syntaxOptions))
    this.reconfigure()
  }

  private setSyntaxOptions(options: SyntaxOptions) {
    // Equal options keep the old object, not just the old values. TextBlocks.read compares options
    // by identity, so a new object with the same content would make it read the same text again.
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

  setDocumentPlugins(plugins: readonly DocumentPlugin[]) {
    this.assertActive()
    this.flushCellInputs()
    this.documentPlugins = [...plugins]
    // Plugins need no new configuration, only a redraw. During a composition the refresh below
    // does nothing, and catchUp makes up for it.
    this.visualGeneration++
    this.refreshVisual()
  }

  protected reconfigure() {
    if (this.isComposing) {
      this.reconfigurePending = true
      return
    }
    // Runs before the generation is raised and the view redrawn, so that the redraw already shows
    // what the inputs held.
    this.flushCellInputs()
    if (this.isReadOnly() || this.preferences.autocompletion === false) closeCompletion(this.view)
    this.reconfigurePending = false
    this.visualGeneration++
    // Both effects travel in one transaction, so there is no state in between with new settings
    // and an old rendering.
    this.view.dispatch({effects: [this.configuration.reconfigured, refreshVisualEffect.of()]})
  }

  protected hideMenus() {
    this.view.dom.dispatchEvent(new CustomEvent("qz-block-actions-hide"))
  }

  // ---- What shows

  get sourceRange() {
    return sourceRangeOf(this.view.state)
  }

  get dragging() {
    return isDragging(this.view.state)
  }

  set dragging(dragging) {
    if (dragging !== this.dragging) this.view.dispatch({effects: setDragging.of(dragging)})
  }

  refreshVisual(keepCaretVisible = false) {
    this.assertActive()
    // While the view is being made, its parts may ask already.
    if (!this.view || this.isComposing || this.dragging) return
    const {view} = this
    // Measured before the dispatch, since the redraw can change line heights. A caret that was
    // scrolled out of sight is not held, so the refresh doesn't pull the user back to it.
    const keepsCaret = keepCaretVisible && isCaretVisible(view)
    const hold = keepsCaret ? [holdLine(view, view.state.selection.main.head)] : []
    view.dispatch({effects: [refreshVisualEffect.of(), ...hold]})
  }

  visualDocument(state: EditorState) {
    return this.blocks.find(state)
  }

  nearestVisualDocument(state: EditorState) {
    return this.blocks.nearest(state)
  }

  currentVisualDocument() {
    // Undefined while the view is still being made, just as when the blocks have not been read
    // yet.
    return this.view && this.blocks.find(this.view.state)
  }

  cachedBlocks(text: string) {
    return this.blocks.read(text, this.syntaxOptions)
  }

  // ---- Commands, and places in the text

  runCommand(id: string): boolean {
    this.assertActive()
    return !this.isReadOnly() && !this.isComposing && runCommand(this, id)
  }

  replaceRange(from: number, to: number, text: string, expected?: string): boolean {
    this.assertActive()
    const {state} = this.view
    if (this.isReadOnly() || from < 0 || from > to || to > state.doc.length) return false
    // Guards against text that changed since the caller looked at it: in "abc", replacing 0 to 1
    // with "b" expected finds "a" and returns false without a change.
    if (expected !== undefined && state.sliceDoc(from, to) !== expected) return false
    this.view.dispatch({changes: {from, to, insert: withLineFeeds(text)}, userEvent: "input"})
    return true
  }

  jumpToPosition(position: number) {
    this.assertActive()
    // A position outside the text, or one that is no integer, is ignored without an error.
    places.jumpTo(this.view, position)
  }

  navigateToHeading(target: string): boolean {
    this.assertActive()
    return places.jumpToAnchor(this.view, target)
  }

  getSelectionRange() {
    this.assertActive()
    const {anchor, head} = this.view.state.selection.main
    return {anchor, head}
  }

  restoreSelectionRange(range: {anchor: number; head: number}): boolean {
    this.assertActive()
    return places.select(this.view, range)
  }

  revealSource(from: number, to: number) {
    places.openSource(this.view, from, to)
  }

  revealSourceSelection(from: number, to: number): boolean {
    this.assertActive()
    return places.selectSource(this.view, from, to)
  }

  focus() {
    this.assertActive()
    // The page's selection follows the one of the editor only when that is set.
    this.view.dispatch({selection: this.view.state.selection})
    this.view.focus()
  }
}
