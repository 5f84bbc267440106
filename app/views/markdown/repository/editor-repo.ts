import type {StateEffect} from "@codemirror/state"
import {createQzEditor, type EditorMode, type EditorSnapshot, type QzEditor} from "../../../../editor/api"
import {keyboardOf} from "../../../../editor/keyboard"
import {parentFolder, samePath} from "../../../../packages/core"
import {registerEditorAgentAPI} from "../../../../packages/plugin-core"
import {documentPluginSignature, documentPlugins} from "../../../plugins/note-embeds/document-plugins"
import {appEvents, documentLifecycle, enterText, type OpenDocument} from "../../../services"
import {
  openFileByPath,
  useDocumentViewStateStore,
  useEditorPreferencesStore,
  useMarkdownShortcutStore,
  useThemeStore,
} from "../../../stores"
import type {ReferencingDocument} from "../../references"
import {BlockFolds} from "./block-folds"
import {editorPreferenceSnapshot, markdownFileOptions} from "./editor-options"
import {captureView, isTouched, restoreView, saveView, touch, type ViewState} from "./view-states"

/** Editors kept alive, so that going back to a document needs no parsing. */
const MAX_LIVE_EDITORS = 5
/** Undo histories of documents whose editors had to make room. */
const MAX_SAVED_STATES = 6

interface LiveEditor {
  key: string
  editor: QzEditor
  document: OpenDocument
  host: HTMLElement
  /** Brings back the scroll position that it was left at. */
  scroll?: StateEffect<unknown>
  /** It shows its document from the top until the view that is remembered was brought back. */
  isNew: boolean
  /** The preferences and keys that it was given last, as text. */
  preferences: string
  shortcuts: string
  theme: string
  /** The plugins whose files it can show. */
  plugins: string
  /** The document as its references need it. */
  place: ReferencingDocument
}

/** Names the window's theme with its stylesheet, which a newer version of the theme replaces. */
function themeVersion(): string {
  const {editorTheme, stylesheet = ""} = useThemeStore()
  return `${editorTheme} ${stylesheet}`
}

/** The window's live editors: of each document one for the page and one for its source, as far as they were needed. */
export class QzEditorRepo {
  /** Least recently opened first. */
  private readonly liveEditors = new Map<string, LiveEditor>()
  private readonly savedStates = new Map<string, EditorSnapshot>()
  private readonly folds = new BlockFolds()
  private current?: LiveEditor
  /** The page beside the source that the user writes in. */
  private preview?: LiveEditor
  /** Where to go once its document shows. */
  private awaited?: {path: string; go(editor: QzEditor): void}

  /** The editor that the user sees. */
  getCurEditor = () => this.current?.editor
  getPreview = () => this.preview?.editor
  getCurEditorPath = () => this.current?.document.path
  /** Whether its file holds more than can be read. */
  isCurLossy = () => this.current?.document.facts.isLossy ?? false

  /**
   * Shows a document in an editor inside the element, in place of the one before.
   * @param isBesidePage its page will show too, and there is no room for suggestions
   */
  open(document: OpenDocument, mode: EditorMode, element: HTMLElement, isBesidePage = false): QzEditor {
    const live = this.liveEditorFor(document, mode, element)
    if (this.current !== live || this.preview) this.leave()
    this.current = live
    this.showLiveEditors()
    document.show(live.editor, {undoesAll: mode === "visual"})
    this.updateSettings(live, !isBesidePage)
    this.makeRoom()
    appEvents.emit("editing-file/change", {path: document.path})
    return live.editor
  }

  /** Shows the page of the current document beside its source, to be read only. */
  openPreview(document: OpenDocument, element: HTMLElement) {
    const live = this.liveEditorFor(document, "visual", element)
    this.preview = live
    this.showLiveEditors()
    document.show(live.editor, {isPreview: true, undoesAll: true})
    this.updateSettings(live)
    this.makeRoom()
  }

  private liveEditorFor(document: OpenDocument, mode: EditorMode, element: HTMLElement): LiveEditor {
    const key = `${mode}:${document.id}`
    const live = this.liveEditors.get(key) ?? this.create(key, document, mode, element)
    this.liveEditors.delete(key)
    this.liveEditors.set(key, live)
    live.document = document
    live.host.dataset.qzDocumentPath = document.path
    live.host.dataset.qzDocumentDir = parentFolder(document.path)
    if (live.host.parentElement !== element) element.append(live.host)
    return live
  }

  private showLiveEditors() {
    for (const live of this.liveEditors.values())
      live.host.style.display = live === this.current || live === this.preview ? "" : "none"
  }

  /** The editors stay alive, but are nobody's current ones. */
  leave() {
    this.preview?.document.hide(this.preview.editor)
    this.preview = undefined
    this.current?.document.hide(this.current.editor)
    // Menus float above all documents.
    this.current?.editor.view.dom.dispatchEvent(new CustomEvent("qz-block-actions-hide"))
    this.current = undefined
  }

  private create(key: string, document: OpenDocument, mode: EditorMode, element: HTMLElement): LiveEditor {
    const {id, path, text} = document
    const host = window.document.createElement("div")
    host.className = "qz-editor-host"
    host.id = `qz-editor-${key.replace(/[^\w-]/g, "_")}`
    host.dataset.qzDocumentDir = parentFolder(path)
    element.append(host)
    const preferences = editorPreferenceSnapshot(mode)
    const present = () => this.liveEditors.get(key)?.document ?? document
    const place: ReferencingDocument = {
      get path() {
        return present().path
      },
      isCurrent: () => this.current?.key === key,
      goTo: (target, fragment) => this.goTo(target, shown => shown.navigateToHeading(fragment)),
    }
    const editor = createQzEditor({
      ...markdownFileOptions(place, preferences),
      element: host,
      mode,
      documentId: id,
      content: text,
      theme: useThemeStore().editorTheme,
      blockFolding: this.folds.foldingFor(path, id, () => {
        if (editor.destroyed) return
        editor.visualGeneration++
        editor.refreshVisual()
      }),
      onChangeSet: changes => present().takeChanges(editor, changes),
    })
    const saved = this.savedStates.get(key)
    // The document brings it up to the present text.
    if (saved) editor.restoreState(saved)
    this.savedStates.delete(key)
    const shortcuts = JSON.stringify(useMarkdownShortcutStore().overrides)
    return {
      key,
      editor,
      document,
      host,
      isNew: true,
      preferences: JSON.stringify(preferences),
      shortcuts,
      theme: themeVersion(),
      plugins: documentPluginSignature(),
      place,
    }
  }

  private makeRoom() {
    if (this.liveEditors.size <= MAX_LIVE_EDITORS) return
    const oldest = this.liveEditors.values().next().value!
    this.savedStates.set(oldest.key, oldest.editor.saveState())
    for (const key of [...this.savedStates.keys()].slice(0, -MAX_SAVED_STATES)) this.savedStates.delete(key)
    this.drop(oldest)
  }

  private drop({key, editor, host, document}: LiveEditor) {
    document.hide(editor)
    editor.destroy()
    host.remove()
    this.liveEditors.delete(key)
  }

  /** Resolves when everything typed in the current editor is in its document. */
  async settle() {
    await this.current?.document.settle(this.current.editor)
  }

  // ------------------------------------------------------------------------------ how a document was seen

  /** Answers nothing while something else stands before the document: then it has no place. */
  captureViewState(): ViewState | undefined {
    const {current} = this
    if (!current?.editor.view.scrollDOM.clientHeight) return undefined
    current.scroll = current.editor.view.scrollSnapshot()
    return captureView(current.document, current.editor)
  }

  /** Remembers how a document is seen, for this window and the next start. */
  saveEditorState(view = this.captureViewState()) {
    if (view) saveView(view)
  }

  restoreViewState() {
    const {current} = this
    if (!current) return
    if (this.arrive()) current.scroll = undefined
    else if (current.scroll) current.editor.view.dispatch({effects: current.scroll})
    else if (current.isNew) restoreView(current.document, current.editor)
    current.scroll = undefined
    current.isNew = false
  }

  /** Goes to a place in a document: at once, or as soon as the document shows. */
  goTo(path: string, go: (editor: QzEditor) => void) {
    this.awaited = {path, go}
    if (this.getCurEditorPath() === path) this.arrive()
  }

  private arrive(): boolean {
    const {current, awaited} = this
    this.awaited = undefined
    if (!current || !awaited || !samePath(awaited.path, current.document.path)) return false
    awaited.go(current.editor)
    return true
  }

  /** Shows a stretch of a file's text, in offsets of what an editor holds of it. */
  async openReferenceOccurrence(path: string, from: number, to: number) {
    const isShown = samePath(path, this.getCurEditorPath() ?? "")
    const open = async () => {
      if (!isShown) await openFileByPath(path)
      this.goTo(path, editor => editor.goToFound(from, to))
    }
    await enterText(path, {open})
  }

  /** The user works in the current document: the keyboard returns to it. */
  rememberCurrentSelection() {
    if (this.current) touch(this.current.document)
  }

  /** Gives the keyboard to a document that the user writes in, but never takes it from anything else. */
  focusCurrentEditor() {
    if (keyboardOf(document).isFree && this.current && isTouched(this.current.document))
      this.current.editor.focus()
  }

  // ------------------------------------------------------------------------------ settings

  /** What has changed while the editor was hidden. */
  private updateSettings(live: LiveEditor, autocompletion = live !== this.current || !this.preview) {
    const preferences = {...editorPreferenceSnapshot(live.editor.mode), autocompletion}
    if (live.preferences !== JSON.stringify(preferences)) live.editor.updatePreferences(preferences)
    live.preferences = JSON.stringify(preferences)
    const {overrides} = useMarkdownShortcutStore()
    if (live.shortcuts !== JSON.stringify(overrides)) live.editor.setShortcutOverrides(overrides)
    live.shortcuts = JSON.stringify(overrides)
    this.updateTheme()
    this.updateDocumentPlugins()
  }

  /** Lets the editors on the screen show the files of the plugins that are there now. */
  updateDocumentPlugins() {
    const plugins = documentPluginSignature()
    for (const live of [this.current, this.preview]) {
      if (!live || live.plugins === plugins) continue
      live.editor.setDocumentPlugins(documentPlugins(live.place))
      live.plugins = plugins
    }
  }

  /** Gives the editors on the screen the preferences and keys; others take them when they are shown again. */
  async applyEditorPreferences(): Promise<void> {
    const document = this.current?.document
    await documentLifecycle.run("mode", () => {
      const {current} = this
      if (current?.document !== document) throw new Error("Document binding changed")
      for (const live of [current, this.preview]) if (live) this.updateSettings(live)
    })
  }

  updateBlockDisplayPreferences() {
    const {highlightCurrentBlock, focusMode} = useEditorPreferencesStore()
    for (const {editor} of this.liveEditors.values())
      editor.updatePreferences({highlightCurrentBlock, focusMode})
  }

  /** Gives the editors on the screen the window's theme, also when a newer version of the same one has come. */
  updateTheme() {
    const version = themeVersion()
    for (const live of [this.current, this.preview]) {
      if (!live || live.theme === version) continue
      live.editor.setTheme(useThemeStore().editorTheme)
      live.theme = version
    }
  }

  // ------------------------------------------------------------------------------ forgetting

  /** Drops a document's editors. With `forgetIdentity`, also its folds and how it was last seen. */
  async discardEditorState(path: string, forgetIdentity = false): Promise<void> {
    for (const live of [...this.liveEditors.values()]) {
      if (!samePath(live.document.path, path)) continue
      if (live === this.current || live === this.preview) this.leave()
      this.drop(live)
    }
    if (!forgetIdentity) return
    useDocumentViewStateStore().remove(path)
    await this.folds.forget(path)
  }

  flushBlockFoldState = () => this.folds.flush()
}

export const editorRepo = new QzEditorRepo()

// For what only works on the page as it is read. Text as such is offered by the editor pane, in each mode.
registerEditorAgentAPI(() => {
  const editor = editorRepo.getCurEditor()
  return editor?.mode === "visual" ? editor : undefined
})
