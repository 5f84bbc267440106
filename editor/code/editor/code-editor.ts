/*
 * Puts a CodeMirror view around a file's text and connects it with its host and with the
 * assistant. Changes pass through one update listener: it lets the base class follow them,
 * announces that a context range from before the change is outdated, and hands them to the
 * callbacks, except those that come from synchronizing. Settings and grammar sit in two
 * compartments, so they change without a new state, while another text or a restored snapshot
 * replaces the whole state. Grammars load in the background, and the last request wins.
 */
import {closeCompletion} from "@codemirror/autocomplete"
import {historyField} from "@codemirror/commands"
import {Compartment, EditorState, type Transaction} from "@codemirror/state"
import {EditorView, type ViewUpdate} from "@codemirror/view"
import {type ChangeBatch, failure} from "../../../packages/core"
import {contextRangeOf} from "../../agent/context-range"
import {type ProposedTextEdit, placeTextEdit} from "../../agent/proposals"
import type {TextRangeRequest} from "../../agent/text-range"
import {keyboardOf} from "../../keyboard"
import {isDarkDocumentTheme} from "../../markdown/document-theme"
import {isSynchronization, RawText, rawChanges, rawTextField} from "../../syntax/raw-text"
import {TextEditor} from "../../visual/text-editor"
import {type CodeFileLanguage, codeFileLanguage, resolveCodeFileLanguage} from "../file-languages"
import {codeConfiguration, codeText} from "./configuration"
import {findCodeLanguage} from "./find-language"
import {findText} from "./find-text"
import {codeCard} from "./proposal-card"
import {assertSameFile, type CodeEditorPlace, type CodeEditorSnapshot, createCodeSnapshot} from "./snapshot"
import "./code-editor.css"

/** Longer texts, in characters, are reported as a whole only after a pause in typing, in milliseconds. */
const LONG_TEXT = 256 * 1024
const REPORT_PAUSE = 350
/**
 * How long `prepare` waits for an input method to finish, in milliseconds, before it refuses.
 */
const COMPOSITION_TIMEOUT = 10_000

export interface CodeEditorOptions {
  element: HTMLElement
  /** The file's text, with its own line breaks. */
  content?: string
  /** Tells the language, unless `language` names one. */
  fileName?: string
  documentId?: string
  language?: string
  readOnly?: boolean
  theme?: string
  /** Hears the whole text after changes: soon, and of a long text after a pause. */
  onChange?(text: string): void
  /** Hears every change at once, in offsets of the file's text. */
  onChangeSet?(changes: ChangeBatch[]): void
}

/** The editor of every text that isn't Markdown: source code, logs, data. */
export class QzCodeEditor extends TextEditor<ProposedTextEdit> {
  readonly view: EditorView
  readonly documentId: string
  language: CodeFileLanguage

  private readonly fileName: string
  private theme: string
  private readonly languageSlot = new Compartment()
  private readonly configurationSlot = new Compartment()
  private languageLoad = Promise.resolve()
  private loads = 0
  private readonly leaveKeyboard: () => void
  private report?: ReturnType<typeof setTimeout>
  /** Where it was scrolled to when it was hidden: an element that isn't drawn forgets that. */
  private leftAt?: ReturnType<QzCodeEditor["scrollPlace"]>

  constructor(private readonly options: CodeEditorOptions) {
    super()
    const {element, content = "", fileName = "", documentId, language, readOnly, theme} = options
    this.fileName = fileName
    // An empty id or name counts as none, so a file without either gets a random id.
    this.documentId = documentId || fileName || crypto.randomUUID()
    // An empty string for `language` is a choice, too, and keeps the file name from being asked;
    // `undefined` leaves it to the name.
    this.language =
      language === undefined
        ? (resolveCodeFileLanguage(fileName) ?? codeFileLanguage(""))
        : codeFileLanguage(language)
    this.readOnly = readOnly ?? false
    this.theme = theme ?? "github-light"
    // Must follow the assignments above, as `createState` reads theme, language and write
    // protection. The grammar may still be missing, so `loadLanguage` adds it later.
    this.view = new EditorView({parent: element, state: this.createState(RawText.read(content))})
    this.leaveKeyboard = keyboardOf(element.ownerDocument).serve({
      view: this.view,
      takeKeyboard: () => this.focus(),
    })
    this.loadLanguage()
  }

  private createState(text: RawText, snapshot?: EditorState): EditorState {
    // A snapshot lends its selection and undo history and no more: extensions are built anew, so
    // they belong to this editor and its present settings.
    return EditorState.create({
      doc: text.doc,
      selection: snapshot?.selection,
      extensions: [
        codeText(text, snapshot?.field(historyField)),
        this.proposals(codeCard),
        this.configurationSlot.of(this.configuration),
        this.languageSlot.of(this.grammar),
        EditorView.updateListener.of(update => this.onUpdate(update)),
      ],
    })
  }

  private get configuration() {
    const {theme, options, language, fileName} = this
    const isDark = isDarkDocumentTheme(theme, options.element)
    return codeConfiguration({isReadOnly: this.isReadOnly(), isDark, language: language.id, fileName})
  }

  /** None until it has loaded. */
  private get grammar() {
    return findCodeLanguage(this.language.id)?.support ?? []
  }

  private reconfigure() {
    this.view.dispatch({effects: this.configurationSlot.reconfigure(this.configuration)})
  }

  assertActive() {
    if (this.destroyed) throw new Error("Code editor has been destroyed")
  }

  get isComposing() {
    return this.view.composing
  }

  protected placeEdit(edit: ProposedTextEdit) {
    return placeTextEdit(this.captures.get, edit)
  }

  private notify(event: string, init?: CustomEventInit) {
    this.view.dom.dispatchEvent(new CustomEvent(event, init))
  }

  // ------------------------------------------------------------------------------ changes

  private onUpdate({docChanged, transactions, startState}: ViewUpdate) {
    if (!docChanged) return
    const changes = transactions.filter(transaction => transaction.docChanged)
    for (const transaction of changes) this.follow(transaction)
    // Looks at the state before the change: a context that held text counts as outdated after a
    // change of the document, wherever that was. The event waits for a microtask, by which time
    // the editor may be destroyed.
    const context = contextRangeOf(startState)
    if (context && context.from < context.to)
      queueMicrotask(() => {
        if (!this.destroyed) this.notify("qz-ai-context-invalidated", {bubbles: true})
      })
    this.tell(changes)
  }

  private tell(transactions: readonly Transaction[]) {
    const {onChange, onChangeSet} = this.options
    // Without this filter, a host that answers a report by synchronizing would hear its own text
    // again.
    const own = transactions.filter(transaction => !isSynchronization(transaction))
    if (!own.length) return
    onChangeSet?.(own.map(rawChanges))
    if (!onChange) return
    clearTimeout(this.report)
    // The timer starts again with each reported change, so the pause counts from the last one:
    // 262,144 characters are reported without a pause, 262,145 after 350 ms. Even a pause of 0
    // waits for a later task, so changes made in one go give one report.
    const pause = this.view.state.doc.length > LONG_TEXT ? REPORT_PAUSE : 0
    this.report = setTimeout(() => this.flush(), pause)
  }

  /** Reports a waiting change now. */
  flush() {
    if (this.report === undefined) return
    clearTimeout(this.report)
    // Cleared before the callback, so that a `flush` from within it finds nothing to report.
    this.report = undefined
    this.options.onChange?.(this.text.raw)
  }

  // ------------------------------------------------------------------------------ the text

  getContent(): string {
    this.assertActive()
    return this.text.raw
  }

  /** Shows another text from its start, without undo history. */
  setContent(content: string) {
    this.assertActive()
    if (content !== this.text.raw) this.show(RawText.read(content))
  }

  private show(text: RawText, snapshot?: CodeEditorSnapshot) {
    // The waiting report must go out while `this.text` is still the old text. `setState` runs no
    // update listener, so the callbacks hear nothing of the new one, and the revision has to be
    // raised here.
    this.flush()
    this.revision++
    this.forget()
    this.view.setState(this.createState(text, snapshot?.state))
    if (snapshot) this.view.dispatch({effects: snapshot.scroll})
    this.loadLanguage()
  }

  saveState(): CodeEditorSnapshot {
    this.assertActive()
    this.flush()
    return createCodeSnapshot({
      state: this.view.state,
      fileName: this.fileName,
      language: this.language.id,
      ...(this.leftAt ?? this.scrollPlace()),
    })
  }

  private scrollPlace() {
    const {scrollTop, scrollLeft} = this.view.scrollDOM
    return {top: scrollTop, left: scrollLeft, scroll: this.view.scrollSnapshot()}
  }

  /** To be called before the editor is hidden. */
  leave() {
    this.flush()
    this.leftAt = this.scrollPlace()
  }

  /** To be called when it shows again. */
  comeBack() {
    if (this.leftAt) this.view.dispatch({effects: this.leftAt.scroll})
    this.leftAt = undefined
  }

  /** Shows the file as it was left, as long as it holds the same text. */
  restoreState(snapshot: CodeEditorSnapshot) {
    this.assertActive()
    assertSameFile(snapshot, this.fileName)
    const text = snapshot.state.field(rawTextField)
    // Compares the raw text, so different line breaks count as a different text. The check stands
    // before `show`, so a refused snapshot leaves the shown text as it was.
    if (text.raw !== this.text.raw) throw new Error("Code editor snapshot is stale")
    this.show(text, snapshot)
    // `show` has built the state with the present language; that of the snapshot follows as an
    // ordinary change of language.
    if (snapshot.language !== this.language.id) this.setLanguage(snapshot.language)
  }

  /** Goes to where the file was left, also if its text has changed since. */
  returnTo({caret, scroll}: CodeEditorPlace) {
    this.assertActive()
    // CodeMirror refuses a selection beyond the end of the text: a caret left at 120 goes to 80 if
    // 80 characters remain.
    this.view.dispatch({selection: {anchor: Math.min(caret, this.view.state.doc.length)}, effects: scroll})
  }

  // ------------------------------------------------------------------------------ settings

  setReadOnly(readOnly: boolean) {
    this.assertActive()
    if (readOnly === this.readOnly) return
    this.readOnly = readOnly
    this.reconfigure()
  }

  setTheme(theme: string) {
    this.assertActive()
    if (theme === this.theme) return
    this.theme = theme
    this.visualGeneration++
    this.reconfigure()
  }

  /** Resolves when the text is coloured as that language. */
  setLanguage(id: string): Promise<void> {
    this.assertActive()
    this.language = codeFileLanguage(id)
    this.visualGeneration++
    // The settings depend on the language id as well. `applyGrammar` then takes the old grammar
    // away at once, or puts in the new one if it has been loaded before.
    this.reconfigure()
    this.applyGrammar()
    return this.loadLanguage()
  }

  private applyGrammar() {
    this.view.dispatch({effects: this.languageSlot.reconfigure(this.grammar)})
  }

  private loadLanguage(): Promise<void> {
    // The number tells whether a load is still wanted: if CSS is requested as load 3 and Python as
    // load 4, CSS finds 4 in `loads` when it arrives and changes nothing.
    const load = ++this.loads
    const isWanted = () => !this.destroyed && load === this.loads
    const language = findCodeLanguage(this.language.id)
    // An unknown or already loaded language needs no wait. A load that fails becomes an event, and
    // the promise resolves all the same, so whoever awaits it hears of the failure through the
    // event alone.
    this.languageLoad =
      !language || language.support
        ? Promise.resolve()
        : language.load().then(
            () => {
              if (isWanted()) this.applyGrammar()
            },
            error => {
              if (isWanted()) this.notify("qz-editor-language-error", {detail: error})
            },
          )
    return this.languageLoad
  }

  /** Resolves when the language has loaded; without it the editor works all the same. */
  whenReady(): Promise<void> {
    return this.languageLoad
  }

  // ------------------------------------------------------------------------------ handing the text over

  /** Finishes all input and freezes the editor, until `resume`. */
  async prepare(): Promise<string> {
    this.assertActive()
    if (this.isComposing) await this.endComposition()
    // Checked again, because the editor may have been destroyed during the wait.
    this.assertActive()
    this.flush()
    closeCompletion(this.view)
    this.prepared = true
    this.reconfigure()
    return this.text.raw
  }

  resume() {
    if (this.destroyed || !this.prepared) return
    this.prepared = false
    this.reconfigure()
  }

  /** Resolves when no input method is composing. */
  async whenDocumentSettled(): Promise<void> {
    while (!this.destroyed && this.isComposing) await new Promise(resolve => setTimeout(resolve, 16))
  }

  private endComposition(): Promise<void> {
    const {contentDOM} = this.view
    return new Promise((resolve, reject) => {
      const refuse = () => reject(failure("compositionRuns"))
      const timer = setTimeout(refuse, COMPOSITION_TIMEOUT)
      const goOn = () => {
        clearTimeout(timer)
        setTimeout(resolve)
      }
      // Listens before it takes the focus away, since `blur` may end the composition at once.
      // Resolving is put off by a task, so that other handlers of the event can finish first.
      contentDOM.addEventListener("compositionend", goOn, {once: true})
      contentDOM.blur()
    })
  }

  // ------------------------------------------------------------------------------ finding and showing

  /** Selects the next match, whatever its case; `fromEdge` looks from the start, or backwards from the end. */
  find(query: string, backwards = false, fromEdge = false): boolean {
    this.assertActive()
    const {doc, selection} = this.view.state
    const {from, to} = selection.main
    const edge = backwards ? doc.length : 0
    // Forwards it goes on from the end of the selection, backwards from one character before its
    // start, so that the match just selected is passed over: with 4 to 5 selected, the search
    // starts at 5 or at 3.
    const at = findText(doc, query, fromEdge ? edge : backwards ? Math.max(0, from - 1) : to, backwards)
    if (at < 0) return false
    this.select(at, at + query.length)
    return true
  }

  private select(from: number, to: number) {
    this.view.dispatch({
      selection: {anchor: from, head: to},
      effects: EditorView.scrollIntoView(from, {y: "center"}),
    })
  }

  revealSelection(from: number, to = from): boolean {
    this.assertActive()
    // Offsets out of range or in reverse order are refused, not clamped, and the selection stays.
    if (from < 0 || to < from || to > this.view.state.doc.length) return false
    this.select(from, to)
    this.focus()
    return true
  }

  getScrollElement(): HTMLElement {
    return this.view.scrollDOM
  }

  focus() {
    this.assertActive()
    this.view.focus()
  }

  // ------------------------------------------------------------------------------ for the assistant and plugins

  getDocumentInfo() {
    this.assertActive()
    const {documentId, revision, language, view} = this
    const totalLines = view.state.doc.lines
    return {documentId, revision, readOnly: this.isReadOnly(), language: language.id, totalLines}
  }

  getCapabilities() {
    const info = this.getDocumentInfo()
    return {
      ...info,
      selection: true,
      textRanges: true,
      reviewTextEdits: !info.readOnly,
      reviewStatus: true,
      markdownBlocks: false,
    }
  }

  readTextRange(request: TextRangeRequest) {
    return {...this.getDocumentInfo(), ...this.captures.readTextRange(this.text, this.revision, request)}
  }

  getSelection() {
    this.assertActive()
    const {from, to, empty} = this.view.state.selection.main
    const selectionId = this.captures.add({from, to, kind: "selection"})
    return {selectionId, text: this.text.slice(from, to), empty}
  }

  getSelectionContext() {
    this.assertActive()
    return this.userSelected ? this.getSelection() : null
  }

  createReadOnlyPreview(element: HTMLElement, content: string): QzCodeEditor {
    const {fileName, language, theme} = this
    // An editor of its own, without callbacks, to which this one keeps no reference: the caller
    // has to destroy it.
    return new QzCodeEditor({element, content, fileName, language: language.id, theme, readOnly: true})
  }

  destroy() {
    if (this.destroyed) return
    // The last report needs the text, so it goes first. `destroyed` is set before the view goes,
    // and a grammar that arrives later then changes nothing.
    this.flush()
    this.reviews.reset()
    this.destroyed = true
    this.leaveKeyboard()
    this.view.destroy()
  }
}

export const createQzCodeEditor = (options: CodeEditorOptions) => new QzCodeEditor(options)
