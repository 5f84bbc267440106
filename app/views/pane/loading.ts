import {nextTick} from "vue"
import {type ChangeBatch, errorMessage, samePath} from "../../../packages/core"
import {showMessage} from "../../elements/feedback"
import {t} from "../../i18n"
import {DocumentLoadError, DocumentLoadGuard, runTimedPhase, setCurrentDocumentText} from "../../services"
import {useEditorPreferencesStore, useFileTreeStore} from "../../stores"
import {editorRepo} from "../repository"
import {documentKindOf} from "./document-kind"
import {DocumentError} from "./document-sessions"
import {createLargeDocumentTest} from "./large-document"
import type {PaneContext} from "./pane-context"
import type {Saving} from "./saving"
import type {SourceEditor} from "./source-editor"

export interface LoadOptions {
  /** The document is bound anew; the one that is left is not saved first. */
  force?: boolean
  previousPath?: string
  /** Load although an earlier load of the document never ended. */
  ignoreLock?: boolean
}

/** Binds documents to the pane, one load after the other; the last one asked for wins. */
export function createLoading(
  pane: PaneContext,
  source: SourceEditor,
  saving: () => Saving,
  openComparison: () => unknown,
) {
  const {state, sessions} = pane
  const tree = useFileTreeStore()
  const preferences = useEditorPreferencesStore()
  const isLargeDocument = createLargeDocumentTest()
  let pending: Promise<void> = Promise.resolve()
  let guard: DocumentLoadGuard | undefined

  function loadActiveDocument(path: string, options: LoadOptions = {}) {
    guard?.cancel()
    const savesLeft = !state.isPreparing && !options.force
    const generation = ++pane.generation
    const isCurrent = () => generation === pane.generation && !pane.isUnmounted
    const left =
      options.previousPath && options.previousPath !== path
        ? options.previousPath
        : editorRepo.getCurEditorPath()
    const view = left ? editorRepo.captureViewState(left) : undefined
    state.isLoading = true

    const load = async () => {
      if (!isCurrent()) return
      if (left && !state.failedPaths.has(left)) {
        // What could not be saved stays in its session; the next document opens all the same.
        if (savesLeft) await saveLeft().catch(error => void pane.report(error))
        await editorRepo.saveEditorState(left, view)
      }
      if (!isCurrent()) return
      state.isMissing = false
      state.loadError = ""
      state.inConflict = false
      state.comparison = undefined
      if (documentKindOf(path) === "markdown") await openGuarded(path, options.ignoreLock ?? false, isCurrent)
      else if (!path) clear()
      if (!isCurrent()) return
      state.failedPaths.delete(path)
      state.isLoading = false
      await nextTick()
    }

    const previous = pending.catch(() => {})
    pending = previous.then(load)
    pending.catch(error => isCurrent() && fail(path, error, options))
  }

  /** What was typed in the document being left reaches the host; with autosave, the disk. */
  async function saveLeft() {
    await saving().capturePendingContent()
    if (preferences.autoSave) await sessions.flushAll()
  }

  function clear() {
    source.destroy()
    state.sessionPath = ""
    state.text = ""
    state.isLarge = false
    setCurrentDocumentText("", "")
  }

  function fail(path: string, error: unknown, options: LoadOptions) {
    state.isLoading = false
    if (error instanceof DOMException && error.name === "AbortError") return
    // The tab of a failed document closes without a question, which one with unsaved edits must not.
    if (!sessions.unsaved().includes(path)) state.failedPaths.add(path)
    if (error instanceof DocumentLoadError) {
      const key = error.kind === "timeout" ? "ui.document_load_timeout" : "ui.document_load_blocked"
      state.loadError = t(key, {seconds: error.seconds})
      return
    }
    // The editor still shows the document before.
    state.loadError = errorMessage(error)
    pane.report(new DocumentError(path, error), () =>
      loadActiveDocument(path, {force: true, previousPath: options.previousPath}),
    )
  }

  async function openGuarded(path: string, ignoreLock: boolean, isCurrent: () => boolean) {
    const ownGuard = new DocumentLoadGuard(path, preferences.documentLoadTimeoutSeconds)
    guard = ownGuard
    const open = () => openMarkdownDocument(path, isCurrent, ownGuard)
    await runTimedPhase("editor.open", () => ownGuard.run(open, ignoreLock))
  }

  async function openMarkdownDocument(path: string, isCurrent: () => boolean, guarded: DocumentLoadGuard) {
    source.destroy()
    const createOnSave = Boolean(tree.activeFile?.createOnSave)
    const opened = await runTimedPhase("editor.open.document", () =>
      sessions.open(path, guarded.signal, createOnSave),
    )
    guarded.check()
    if (!isCurrent() || !samePath(tree.activeFile?.path ?? "", path)) return
    const text = sessions.text(path) ?? opened
    const document = sessions.state(path)!
    const isLarge = preferences.largeMarkdownSourceMode && isLargeDocument(path, text)
    if (isLarge && !state.isLarge) showMessage("warning", t("screens.document.too_large"))
    Object.assign(state, {
      isLarge,
      // Without a split view, its documents open in the visual editor.
      mode: isLarge || preferences.editingMode === "source" ? "source" : "wysiwyg",
      isReadOnly: document.writable === false,
      inConflict: document.resourceState === "conflict",
      text,
      sessionPath: path,
    })
    if (state.inConflict) openComparison()
    if (state.mode === "source") {
      await nextTick()
      if (!isCurrent()) return
      source.mount()
    }
    if (!isLarge) showVisualEditor(path, text, document.documentId)
    // From now on edits are edits of this text. The document may have moved on before it was shown.
    if (sessions.rendered(path, text, document.revision)) return
    if (sessions.conflicted(path)) throw sessions.failure(path)
    loadActiveDocument(path, {force: true})
  }

  function showVisualEditor(path: string, text: string, documentId: string) {
    const element = pane.container.value
    if (!element) return
    const onChangeSet = (changes: ChangeBatch[]) => takeChanges(documentId, changes)
    const editor = editorRepo.open({element, path, text, documentId, onChangeSet})
    editor.setReadOnly(state.isReadOnly || state.mode !== "wysiwyg")
  }

  /** What the user typed in the visual editor. */
  function takeChanges(documentId: string, changes: ChangeBatch[]) {
    const document = sessions.find(documentId)
    const isShown = state.mode === "wysiwyg" && editorRepo.getCurDocumentId() === documentId
    if (pane.isUnmounted || !isShown || !document) return
    try {
      document.editChanges(changes)
    } catch (error) {
      pane.report(error)
      throw error
    }
    if (sessions.state(state.sessionPath)?.documentId === documentId) state.text = document.text
    saving().restartAutosave()
  }

  return {
    loadActiveDocument,
    /** The load under way; rejects when it failed. */
    pendingLoad: () => pending,
    dispose() {
      guard?.cancel()
    },
  }
}
