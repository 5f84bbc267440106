import type {StateEffect} from "@codemirror/state"
import {type ChangeSetCallback, createQzEditor, type EditorSnapshot, type QzEditor} from "../../../editor/api"
import {pathKey, samePath} from "../../../packages/core"
import {appEvents, documentLifecycle, textFingerprint} from "../../services"
import {
  type DocumentViewState,
  type EditingMode,
  useDocumentViewStateStore,
  useEditorPreferencesStore,
  useThemeStore,
} from "../../stores"
import {BlockFolds} from "./block-folds"
import {editorPreferenceSnapshot, markdownFileOptions} from "./editor-options"
import {captureScroll, restoreScroll, type ScrollRecord} from "./scroll-positions"

/** Editors kept alive, so that going back to a document needs no parsing. */
const MAX_LIVE_EDITORS = 5

interface Selection {
  anchor: number
  head: number
}

interface LiveEditor {
  editor: QzEditor
  host: HTMLElement
  /** Brings back the scroll position that it was hidden at. */
  scroll?: StateEffect<unknown>
  /** The preferences that it was given last, as text. */
  preferences: string
  theme: string
}

export interface ViewState {
  selection?: Selection
  scroll: ScrollRecord
}

export interface OpenDocument {
  /** Where the editors of the page live, one host element each. */
  element: HTMLElement
  path: string
  text: string
  documentId: string
  onChangeSet: ChangeSetCallback
}

/** The window's live visual editors, one a document, and how each document was last seen. */
export class QzEditorRepo {
  /** Least recently opened first. */
  private readonly liveEditors = new Map<string, LiveEditor>()
  /** Left by editors that had to make room. */
  private readonly savedStates = new Map<string, EditorSnapshot>()
  private readonly scrolls = new Map<string, ScrollRecord>()
  /** Selections that the user made in this window, by path. */
  private readonly selections = new Map<string, Selection>()
  private readonly folds = new BlockFolds()
  private current?: {editor: QzEditor; path: string; documentId: string}

  getCurEditor = () => this.current?.editor
  getCurEditorPath = () => this.current?.path
  getCurDocumentId = () => this.current?.documentId

  /** Shows a document in its editor, all in one turn: edits before it belong to the earlier text, later ones to this. */
  open(document: OpenDocument): QzEditor {
    const {path, documentId} = document
    const live = this.liveEditors.get(documentId)
    if (live) {
      this.liveEditors.delete(documentId)
      this.liveEditors.set(documentId, live)
      this.showLive(live, document)
      this.makeCurrent(live, path, documentId)
      return live.editor
    }
    this.makeRoom()
    const created = this.createEditor(document)
    this.liveEditors.set(documentId, created)
    const hasSelection = this.restoreViewState(created.editor, document.text, path, documentId)
    this.makeCurrent(created, path, documentId)
    if (hasSelection) created.editor.focus()
    return created.editor
  }

  private showLive(live: LiveEditor, {element, path, text, onChangeSet}: OpenDocument) {
    const {editor, host} = live
    // Also when only line breaks differ: the next changes are counted in the file's own text.
    editor.synchronizeContent(text)
    editor.setOnChangeSet(onChangeSet)
    host.dataset.qzDocumentPath = path
    if (host.parentElement !== element) element.append(host)
    const preferences = editorPreferenceSnapshot()
    if (live.preferences !== JSON.stringify(preferences)) {
      editor.updatePreferences(preferences)
      live.preferences = JSON.stringify(preferences)
    }
    editor.setReadOnly(useEditorPreferencesStore().editingMode !== "wysiwyg")
  }

  private createEditor({element, path, text, documentId, onChangeSet}: OpenDocument): LiveEditor {
    const host = window.document.createElement("div")
    host.className = "qz-editor-host"
    host.id = `qz-editor-${documentId.replace(/[^\w-]/g, "_")}`
    host.dataset.qzDocumentPath = path
    host.dataset.qzDocumentDir = path.slice(0, Math.max(path.lastIndexOf("/"), 0)) || "/"
    element.append(host)
    const preferences = editorPreferenceSnapshot()
    const theme = useThemeStore().editorTheme
    const editor = createQzEditor({
      ...markdownFileOptions(preferences),
      element: host,
      documentId,
      content: text,
      theme,
      readOnly: useEditorPreferencesStore().editingMode !== "wysiwyg",
      onChangeSet,
      blockFolding: this.folds.foldingFor(path, documentId, () => {
        if (this.liveEditors.get(documentId)?.editor === editor) editor.refreshVisual()
      }),
    })
    const saved = this.savedStates.get(documentId)
    if (saved?.state.text.raw === text) editor.restoreState(saved)
    this.savedStates.delete(documentId)
    return {editor, host, preferences: JSON.stringify(preferences), theme}
  }

  private makeRoom() {
    if (this.liveEditors.size < MAX_LIVE_EDITORS) return
    const oldest = [...this.liveEditors].find(([, {editor}]) => editor !== this.current?.editor)
    if (!oldest) return
    const [documentId, {editor}] = oldest
    this.savedStates.set(documentId, editor.saveState())
    this.dropEditor(documentId)
  }

  private dropEditor(documentId: string) {
    const live = this.liveEditors.get(documentId)
    live?.editor.destroy()
    live?.host.remove()
    this.liveEditors.delete(documentId)
  }

  private makeCurrent(live: LiveEditor, path: string, documentId: string) {
    for (const {host} of this.liveEditors.values()) host.style.display = host === live.host ? "" : "none"
    if (live.scroll) live.editor.view.dispatch({effects: live.scroll})
    const {editorTheme} = useThemeStore()
    if (live.theme !== editorTheme) live.editor.setTheme(editorTheme)
    live.theme = editorTheme
    this.current = {editor: live.editor, path, documentId}
    if (!live.scroll) this.restoreScrollOf(documentId)
    live.scroll = undefined
    appEvents.emit("editing-file/change", {path})
  }

  // ------------------------------------------------------------------------------ how a document was seen

  captureViewState(path: string): ViewState {
    const live = this.current && this.liveEditors.get(this.current.documentId)
    if (live) live.scroll = live.editor.view.scrollSnapshot()
    const isTouched = samePath(path, this.current?.path ?? "") && this.selections.has(pathKey(path))
    return {
      selection: isTouched ? this.current!.editor.getSelectionRange() : undefined,
      scroll: captureScroll(),
    }
  }

  rememberCurrentSelection(path: string) {
    if (this.current && samePath(path, this.current.path))
      this.selections.set(pathKey(path), this.current.editor.getSelectionRange())
  }

  /** Remembers how the current document is seen, for this window and the next start. */
  async saveEditorState(path: string, view = this.captureViewState(path)): Promise<void> {
    const current = this.current
    if (!current || !samePath(path, current.path)) return this.saveViewportState(path, view)
    const text = await current.editor.getContent()
    if (this.current !== current) return
    this.scrolls.set(current.documentId, view.scroll)
    this.store(path, view, textFingerprint(text))
  }

  /** The same for a document that has no editor here. */
  saveViewportState(path: string, view: ViewState) {
    this.store(path, view)
  }

  private store(path: string, {selection, scroll}: ViewState, contentDigest?: string) {
    const states = useDocumentViewStateStore()
    const before = states.get(path)
    const known = selection ?? this.selections.get(pathKey(path)) ?? before?.selection
    states.set(path, {
      contentDigest: contentDigest ?? before?.contentDigest ?? "",
      hasSelection: Boolean(selection ?? this.selections.get(pathKey(path))) || Boolean(before?.hasSelection),
      selection: known ?? {anchor: 0, head: 0},
      scroll,
      updatedAt: Date.now(),
    })
  }

  /** Brings back selection and scroll position of an earlier session, when the text is still the same. */
  private restoreViewState(editor: QzEditor, text: string, path: string, documentId: string): boolean {
    const state: DocumentViewState | undefined = useDocumentViewStateStore().get(path)
    if (!state || state.contentDigest !== textFingerprint(text)) return false
    if (!this.scrolls.has(documentId)) this.scrolls.set(documentId, state.scroll)
    if (!state.hasSelection || !editor.restoreSelectionRange(state.selection)) return false
    this.selections.set(pathKey(path), state.selection)
    return true
  }

  private restoreScrollOf(key: string) {
    const current = this.current
    restoreScroll(this.scrolls.get(key) ?? {}, () => this.current === current)
  }

  /** Gives the keyboard back to a document that the user was writing in. */
  focusCurrentEditor(path: string, mode: EditingMode): boolean {
    if (!this.current || !samePath(path, this.current.path)) return false
    if (mode !== "wysiwyg" || !this.selections.has(pathKey(path))) return false
    this.current.editor.focus()
    return true
  }

  // ------------------------------------------------------------------------------ settings

  /** Gives the current editor the preferences; others take them when they are shown again. */
  async applyEditorPreferences(): Promise<void> {
    const current = this.current
    await documentLifecycle.run("mode", () => {
      if (this.current !== current) throw new Error("Document binding changed")
      const preferences = editorPreferenceSnapshot()
      current?.editor.updatePreferences(preferences)
      const live = current && this.liveEditors.get(current.documentId)
      if (live) live.preferences = JSON.stringify(preferences)
    })
  }

  updateMarkdownShortcuts(overrides: Record<string, string>) {
    this.current?.editor.setShortcutOverrides(overrides)
  }

  updateBlockDisplayPreferences() {
    const {highlightCurrentBlock, focusMode} = useEditorPreferencesStore()
    for (const {editor} of this.liveEditors.values())
      editor.updatePreferences({highlightCurrentBlock, focusMode})
  }

  setTheme(theme: string) {
    if (!this.current) return
    this.current.editor.setTheme(theme)
    this.liveEditors.get(this.current.documentId)!.theme = theme
  }

  // ------------------------------------------------------------------------------ forgetting

  /** Drops a document's editor. With `forgetIdentity`, also its folds and how it was last seen. */
  async discardEditorState(path: string, documentId: string, forgetIdentity = false): Promise<void> {
    if (this.current?.documentId === documentId) this.current = undefined
    this.dropEditor(documentId)
    this.savedStates.delete(documentId)
    this.scrolls.delete(documentId)
    this.selections.delete(pathKey(path))
    if (!forgetIdentity) return
    useDocumentViewStateStore().remove(path)
    await this.folds.forget(path)
  }

  flushBlockFoldState = () => this.folds.flush()
}

export const editorRepo = new QzEditorRepo()
