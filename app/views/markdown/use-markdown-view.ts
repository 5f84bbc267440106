/*
 * Joins the parts of one Markdown view around a shared context and sets them going. Watchers on
 * the path, the settings and the document's state decide when to load or refresh, and loaded
 * documents reach the editors through the context's `showDocument`. Edits come back from the
 * document cache to `followText`, which hands them to the scroll sync, the current text and the
 * analysis. Failures go through one report that may run a retry. Unmounting first makes running
 * work outdated, then disposes of the parts.
 */
import {onBeforeUnmount, watch} from "vue"
import {normalizeSyntaxOptions} from "../../../editor/markdown"
import type {ChangeBatch} from "../../../packages/core"
import {publishPluginOutline} from "../../../packages/plugin-core"
import {documentPluginSignature} from "../../plugins/note-embeds/document-plugins"
import {documentLifecycle, type OpenDocument, setCurrentDocumentText} from "../../services"
import {
  type FileNode,
  useEditorPreferencesStore,
  useExtensionTabsStore,
  useFileTreeStore,
  useThemeStore,
} from "../../stores"
import {createDocumentAnalysis} from "../analysis/document-analysis"
import {DocumentError} from "../document-error"
import {DocumentSessionCache} from "./document-sessions"
import {createEditingModes} from "./editing-modes"
import {useFind} from "./find/use-find"
import {isLargeDocument} from "./large-document"
import {createLoading} from "./loading"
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
  const preferences = useEditorPreferencesStore()

  const view: ViewContext = {
    state,
    documents: new DocumentSessionCache(
      {onText: followText, onFailure: error => void reportDocumentFailure(error)},
      path => tree.findTab(path) !== undefined,
    ),
    generation: 0,
    isUnmounted: false,
    // Uses `analysis` and `pageOutline`, which are declared further down, so it must not run
    // before setup has passed them. In "split" the source editor opens first and the preview takes
    // the visual element; in "wysiwyg" that element holds the editor itself.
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
  // Loading and saving need each other: `saving` doesn't exist yet here, so it is handed over as a
  // function to call later.
  const loading = createLoading(view, () => saving)
  const saving = createSaving(view, loading.pendingLoad)
  const scrollSync = createScrollSync(halves, () => preferences.splitScrollMode)
  const modes = createEditingModes(view, scrollSync)
  const navigation = createNavigation(view)
  const find = useFind(view)
  const pageOutline = createPageOutline(view)
  // In the other modes the analysis runs for the minimap alone and publishes no outline; with
  // neither needed it gets no document.
  const tellsOutline = () => state.mode === "source"
  const analysis = createDocumentAnalysis(
    () => (tellsOutline() || preferences.minimap ? state.document : undefined),
    {
      syntax: () => normalizeSyntaxOptions(preferences.syntaxOptions),
      // The page's editor tells its own.
      onOutline: (filePath, nodes) => tellsOutline() && publishPluginOutline({filePath, nodes}),
    },
  )

  /** The two views of a document that shows as both. */
  function halves() {
    const source = editorRepo.getCurEditor()?.view
    const page = editorRepo.getPreview()?.view
    return source && page ? {source, page} : undefined
  }

  /** Tells of a failure, for the document that it belongs to. */
  async function reportDocumentFailure(error: unknown, retry?: () => unknown) {
    console.error("Markdown document operation failed; unsaved sessions retained", error)
    // A `DocumentError` names its own document, which need not be the one shown by now.
    const path = error instanceof DocumentError ? error.path : state.document?.path
    const decision = await documentLifecycle.reportError(error, {
      reason: "mode",
      paths: path ? [path] : undefined,
      retryable: retry !== undefined,
    })
    // Every answer but "cancel" runs the retry, if there is one.
    if (decision !== "cancel") retry?.()
  }

  function followText(document: OpenDocument, changes?: ChangeBatch[]) {
    // The cache also tells of documents that aren't shown; their text must not replace the current
    // one.
    if (document !== state.document) return
    scrollSync.edited()
    setCurrentDocumentText(document.path, document)
    analysis.update(changes)
  }

  // Stands after all parts are created, since `immediate` starts the first load at once. It
  // watches the path, so a new node with the same path loads nothing.
  watch(
    () => file()?.path,
    () => loading.loadActiveDocument(file()),
    {immediate: true},
  )
  // Only a large document depends on this setting; others stay as they are.
  watch(
    () => preferences.largeMarkdownSourceMode,
    () => state.document && isLargeDocument(state.document) && loading.loadActiveDocument(file()),
  )
  watch(
    () => [state.document, state.document?.facts.condition === "missing"] as const,
    ([document, isMissing], [before, wasMissing]) => {
      // Switching from a present document to a missing one changes both values and is passed over;
      // only a change within the same document counts.
      if (document === before && isMissing !== wasMissing) state.isMissing = isMissing
    },
  )
  watch(
    () => [useThemeStore().editorTheme, useThemeStore().stylesheet],
    () => editorRepo.updateTheme(),
  )
  watch(documentPluginSignature, () => editorRepo.updateDocumentPlugins())
  // The analysis may gain or lose its document with this setting, so it has to look again.
  watch(
    () => preferences.minimap,
    () => analysis.update(),
  )
  // The page of a plugin or theme is about to hide the document, and the window may close behind it.
  watch(
    () => useExtensionTabsStore().activeId,
    () => editorRepo.saveEditorState(),
  )
  // The caret comes back when a load or another operation is over.
  watch(
    () => !state.isLoading && !state.isPreparing && !state.loadError && !state.isMissing,
    isReady => isReady && editorRepo.focusCurrentEditor(),
    {flush: "post"},
  )

  onBeforeUnmount(() => {
    // Comes before the disposals, so that work still waiting finds an older generation and drops
    // its result.
    view.isUnmounted = true
    view.generation++
    loading.dispose()
    saving.dispose()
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
    loading,
    saving,
    modes,
    report: reportDocumentFailure,
  }
}
