import {onBeforeUnmount, watch} from "vue"
import type {ChangeBatch} from "../../../packages/core"
import {publishPluginOutline} from "../../../packages/plugin-core"
import {documentPluginSignature} from "../../plugins/note-embeds/document-plugins"
import {documentLifecycle, documentsApi, setCurrentDocumentText} from "../../services"
import {type FileNode, useEditorPreferencesStore, useFileTreeStore, useThemeStore} from "../../stores"
import {createDocumentAnalysis} from "../analysis/document-analysis"
import {createConflicts} from "./conflicts"
import {DocumentError, DocumentSessionCache} from "./document-sessions"
import {createEditingModes} from "./editing-modes"
import {useFind} from "./find/use-find"
import {isLargeDocument} from "./large-document"
import {createLoading} from "./loading"
import type {MarkdownDocument} from "./markdown-document"
import {createNavigation} from "./navigation"
import {createPageOutline} from "./page-outline"
import {editorRepo} from "./repository"
import {createSaving} from "./saving"
import {createScrollSync} from "./split/scroll-sync"
import {createViewState, type ViewContext} from "./view-context"

/**
 * Wires the parts that load, edit and save Markdown documents.
 * @param file the document to show, if any
 */
export function useMarkdownView(
  file: () => FileNode | undefined,
  elements: {visual: () => HTMLElement; source: () => HTMLElement},
) {
  const state = createViewState()
  const tree = useFileTreeStore()

  const view: ViewContext = {
    state,
    documents: new DocumentSessionCache(
      documentsApi,
      {
        onText: followText,
        onState: followState,
        onFailure: error => reportDocumentFailure(error),
      },
      path => tree.findTab(path) !== undefined,
    ),
    generation: 0,
    isUnmounted: false,
    showDocument(document) {
      const isSplit = state.mode === "split"
      if (state.mode === "wysiwyg") editorRepo.open(document, "visual", elements.visual())
      else editorRepo.open(document, "source", elements.source(), isSplit)
      if (isSplit) editorRepo.openPreview(document, elements.visual())
      analysis.update()
      pageOutline.update()
    },
    report: reportDocumentFailure,
  }
  const conflicts = createConflicts(view)
  const loading = createLoading(view, () => saving)
  const saving = createSaving(view, loading.pendingLoad)
  const modes = createEditingModes(view, () => scrollSync.readHalf())
  const navigation = createNavigation(view)
  const find = useFind(view)
  const scrollSync = createScrollSync(halves, () => preferences.splitScrollMode)
  const pageOutline = createPageOutline(view)
  const preferences = useEditorPreferencesStore()
  const tellsOutline = () => state.mode === "source"
  const analysis = createDocumentAnalysis(
    () => (tellsOutline() || preferences.minimap ? state.document : undefined),
    // The page's editor tells its own.
    (filePath, nodes) => tellsOutline() && publishPluginOutline({filePath, nodes}),
  )

  /** The two views of a document that shows as both. */
  function halves() {
    const source = editorRepo.getCurEditor()?.view
    const page = editorRepo.getPreview()?.view
    return source && page ? {source, page} : undefined
  }

  /** A conflict opens the comparison; anything else is told, for the document that it belongs to. */
  async function reportDocumentFailure(error: unknown, retry?: () => unknown) {
    console.error("Markdown document operation failed; unsaved sessions retained", error)
    const {document} = state
    const path = error instanceof DocumentError ? error.path : document?.path
    if (document?.facts.inConflict && document.path === path) {
      conflicts.openConflictComparison()
      return
    }
    const decision = await documentLifecycle.reportError(error, {
      reason: "mode",
      paths: path ? [path] : undefined,
      retryable: retry !== undefined,
    })
    if (decision !== "cancel") retry?.()
  }

  function followText(document: MarkdownDocument, changes?: ChangeBatch[]) {
    if (document === state.document) {
      conflicts.noteInput()
      scrollSync.edited()
      setCurrentDocumentText(document.path, document.text)
      analysis.update(changes)
    }
    saving.restartAutosave()
  }

  function followState(document: MarkdownDocument) {
    if (document !== state.document) return
    const {client, facts} = document
    if (client.conflicted) console.error("Local edits and the document have parted", client.failure)
    if (facts.inConflict) conflicts.announceConflict()
    else state.comparison = undefined
  }

  async function takeOver() {
    try {
      await view.documents.takeOver(state.document!)
    } catch (error) {
      reportDocumentFailure(error)
    }
  }

  watch(
    () => file()?.path,
    () => loading.loadActiveDocument(file()),
    {immediate: true},
  )
  watch(
    () => preferences.largeMarkdownSourceMode,
    () => state.document && isLargeDocument(state.document) && loading.loadActiveDocument(file()),
  )
  watch(
    () => [state.document, state.document?.facts.isMissing ?? false] as const,
    ([document, isMissing], [before, wasMissing]) => {
      if (document !== before || isMissing === wasMissing) return
      state.isMissing = isMissing
      // Edits may have waited for their file to come back.
      if (!isMissing) saving.restartAutosave()
    },
  )
  watch(
    () => [useThemeStore().editorTheme, useThemeStore().stylesheet],
    () => editorRepo.updateTheme(),
  )
  watch(documentPluginSignature, () => editorRepo.updateDocumentPlugins())
  watch(
    () => preferences.minimap,
    () => analysis.update(),
  )
  // The caret comes back when a load or another operation is over.
  watch(
    () => !state.isLoading && !state.isPreparing && !state.loadError && !state.isMissing,
    isReady => isReady && editorRepo.focusCurrentEditor(),
    {flush: "post"},
  )

  onBeforeUnmount(() => {
    view.isUnmounted = true
    view.generation++
    loading.dispose()
    saving.dispose()
    conflicts.dispose()
    navigation.dispose()
    analysis.dispose()
    pageOutline.dispose()
    scrollSync.dispose()
    editorRepo.leave()
  })

  return {
    state,
    find,
    scrollSync,
    miniature: analysis.miniature,
    conflicts,
    loading,
    saving,
    modes,
    takeOver,
    report: reportDocumentFailure,
  }
}
