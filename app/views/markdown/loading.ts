import {nextTick} from "vue"
import {showMessage} from "../../elements/feedback"
import {t} from "../../i18n"
import {
  currentDocumentText,
  DocumentLoadError,
  DocumentLoadGuard,
  pendingPaths,
  runTimedPhase,
  setCurrentDocumentText,
} from "../../services"
import {type FileNode, useEditorPreferencesStore} from "../../stores"
import {DocumentError} from "../document-error"
import {failedPaths} from "../document-marks"
import {loadFailureText} from "../load-failure"
import {isLargeDocument} from "./large-document"
import {editorRepo} from "./repository"
import type {Saving} from "./saving"
import type {ViewContext} from "./view-context"

interface LoadOptions {
  /** The document that is left is not saved first. */
  force?: boolean
  /** Load although an earlier load of the document never ended. */
  ignoreLock?: boolean
}

/** Loads documents into the view, one after the other; the last one asked for wins. */
export function createLoading(view: ViewContext, saving: () => Saving) {
  const {state, documents} = view
  const preferences = useEditorPreferencesStore()
  let pending: Promise<void> = Promise.resolve()
  let guard: DocumentLoadGuard | undefined

  /** Without a file, the view is left empty. */
  function loadActiveDocument(file: FileNode | undefined, options: LoadOptions = {}) {
    guard?.cancel()
    const generation = ++view.generation
    const isCurrent = () => generation === view.generation && !view.isUnmounted
    const left = editorRepo.captureViewState()
    state.isLoading = true

    const load = async () => {
      if (!isCurrent()) return
      if (!options.force) await saveLeft().catch(error => void view.report(error))
      if (left) editorRepo.saveEditorState(left)
      if (!isCurrent()) return
      Object.assign(state, {loadError: "", isMissing: false})
      if (file) await openGuarded(file, options.ignoreLock ?? false, isCurrent)
      else leave()
      if (!isCurrent()) return
      if (file) failedPaths.delete(file.path)
      state.isLoading = false
      await nextTick()
    }

    const previous = pending.catch(() => {})
    pending = previous.then(load)
    pending.catch(error => isCurrent() && file && fail(file, error))
  }

  /** What was typed in the document being left reaches the host; with autosave the disk, while the next one opens. */
  async function saveLeft() {
    if (!state.isPreparing) await saving().capturePendingContent()
    void state.document?.saveUnasked()
  }

  function leave() {
    editorRepo.leave()
    if (currentDocumentText.value.path === state.document?.path)
      setCurrentDocumentText("", {text: "", length: 0})
    state.document = undefined
    state.isLarge = false
  }

  function fail(file: FileNode, error: unknown) {
    state.isLoading = false
    if (error instanceof DOMException && error.name === "AbortError") return
    leave()
    // The tab of a failed document closes without a question, which one with unsaved edits must not.
    if (!pendingPaths.has(file.path)) failedPaths.add(file.path)
    state.loadError = loadFailureText(error)
    if (error instanceof DocumentLoadError) return
    view.report(new DocumentError(file.path, error, "load"), () => loadActiveDocument(file, {force: true}))
  }

  async function openGuarded(file: FileNode, ignoreLock: boolean, isCurrent: () => boolean) {
    const ownGuard = new DocumentLoadGuard(file.path, preferences.documentLoadTimeoutSeconds)
    guard = ownGuard
    const open = () => openMarkdownDocument(file, isCurrent, ownGuard)
    await runTimedPhase("editor.open", () => ownGuard.run(open, ignoreLock))
  }

  async function openMarkdownDocument(file: FileNode, isCurrent: () => boolean, guarded: DocumentLoadGuard) {
    const document = await runTimedPhase("editor.open.document", () =>
      documents.open(file.path, guarded.signal, file.createOnSave),
    )
    guarded.check()
    if (!isCurrent()) return
    const isLarge = preferences.largeMarkdownSourceMode && isLargeDocument(document)
    const isTold = state.isLarge && state.document === document
    if (isLarge && !isTold) showMessage("warning", t("screens.document.too_large"), 6000)
    // Without a split view, its documents open in the visual editor.
    const mode = isLarge ? "source" : preferences.editingMode
    Object.assign(state, {document, isLarge, mode})
    // An editor is made where it can be measured.
    await nextTick()
    if (!isCurrent()) return
    view.showDocument(document)
    editorRepo.restoreViewState()
    setCurrentDocumentText(document.path, document)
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
