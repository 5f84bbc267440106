/*
 * Builds the pane's shared state, document sessions and editing parts, and ties them to the active
 * file, the theme and the host's document notices. A change of the active file starts a load,
 * which binds a session and shows its text; session changes come back through
 * `handleSessionChange`, which updates the state, reloads or opens the comparison. Failures of the
 * parts meet in `reportDocumentFailure`. Unmounting first marks running work as outdated and then
 * disposes the parts.
 */
import {onBeforeUnmount, type Ref, watch} from "vue"
import {type DocumentState, samePath} from "../../../packages/core"
import {DocumentStateTracker, documentLifecycle, documentsApi, setCurrentDocumentText} from "../../services"
import {useFileTreeStore, useThemeStore} from "../../stores"
import {editorRepo} from "../repository"
import {createConflicts} from "./conflicts"
import {documentKindOf} from "./document-kind"
import {DocumentError, DocumentSessionCache} from "./document-sessions"
import {createEditingModes} from "./editing-modes"
import {createLoading} from "./loading"
import type {PaneContext} from "./pane-context"
import {createPaneState} from "./pane-state"
import {createSaving} from "./saving"
import {createSourceEditor} from "./source-editor"

/** Wires the parts that load, edit and save the active Markdown document. */
export function useMarkdownPane(
  container: Readonly<Ref<HTMLElement | null>>,
  sourceHost: Readonly<Ref<HTMLElement | null>>,
) {
  const tree = useFileTreeStore()
  const state = createPaneState()
  const tracker = new DocumentStateTracker()

  const pane: PaneContext = {
    state,
    sessions: new DocumentSessionCache(documentsApi, handleSessionChange),
    container,
    sourceHost,
    generation: 0,
    isUnmounted: false,
    report: reportDocumentFailure,
    // `loading` is declared further down and needs `pane` itself, so it is read only when a reload
    // is asked for.
    reload: path => loading.loadActiveDocument(path, {force: true}),
  }
  const {sessions} = pane
  const source = createSourceEditor(pane, () => saving.restartAutosave())
  const conflicts = createConflicts(pane)
  // Loading and saving need each other; the arrow function puts off reading `saving` until both
  // exist.
  const loading = createLoading(pane, source, () => saving, conflicts.openConflictComparison)
  const saving = createSaving(pane, source, loading.pendingLoad)
  const modes = createEditingModes(pane, source)

  // ------------------------------------------------------------------------------ failures and states

  /** A conflict opens the comparison; anything else is told, for the document that it belongs to. */
  async function reportDocumentFailure(error: unknown, retry?: () => unknown) {
    console.error("Markdown document operation failed; unsaved sessions retained", error)
    // An error that names no document is put down to the bound one.
    const path = error instanceof DocumentError ? error.path : state.sessionPath
    // The comparison takes the place of the dialog here, and the retry is not run.
    if (path === state.sessionPath && showsConflict(path)) return
    const decision = await documentLifecycle.reportError(error, {
      reason: "mode",
      paths: path ? [path] : undefined,
      retryable: retry !== undefined,
    })
    // Every decision but "cancel" runs the retry, if there is one.
    if (decision !== "cancel") retry?.()
  }

  function showsConflict(path: string): boolean {
    if (sessions.state(path)?.resourceState !== "conflict") return false
    state.inConflict = true
    conflicts.openConflictComparison()
    return true
  }

  function refreshDirtyPaths() {
    const dirty = tracker.dirtyPaths(tree.opendFiles.map(file => file.path))
    for (const path of sessions.unsaved()) dirty.add(path)
    // Sets of equal size can still differ: {a, c} after {a, b} is caught because c is not among
    // the old paths. An unchanged set is not assigned, so nothing that depends on it is woken.
    if (dirty.size !== state.dirtyPaths.size || [...dirty].some(path => !state.dirtyPaths.has(path)))
      state.dirtyPaths = dirty
  }

  function handleSessionChange(path: string, document: DocumentState, previousPath: string) {
    // Comes before the early returns, since documents in other tabs change the dirty marks too.
    refreshDirtyPaths()
    // The tab and the tree follow the new path themselves, and load it here.
    if (previousPath !== path && state.sessionPath === previousPath) state.sessionPath = path
    if (path !== state.sessionPath) return
    // Must come before the comparison of texts: parted edits also differ from the shown text, and
    // would start a reload instead of showing the conflict.
    if (sessions.conflicted(path)) {
      console.error("Local edits and the document have parted", sessions.failure(path))
      showsConflict(path)
      return
    }
    // During a load `state.text` can still be that of the document before, so a difference then
    // means nothing.
    const isChangedElsewhere = !state.isLoading && sessions.text(path) !== state.text
    if (isChangedElsewhere) loading.loadActiveDocument(path, {force: true})
    state.isReadOnly = document.writable === false
    editorRepo.getCurEditor()?.setReadOnly(state.isReadOnly || state.mode !== "wysiwyg")
    source.current()?.setReadOnly(state.isReadOnly)
    if (document.resourceState === "conflict") showsConflict(path)
    else if (document.resourceState === "missing") {
      state.isMissing = true
      state.loadError = `Document missing: ${path}`
    } else {
      state.inConflict = false
      state.comparison = undefined
      // Only the message about a missing file is taken back here; the error of a failed load
      // stays.
      if (!state.isMissing) return
      state.isMissing = false
      state.loadError = ""
      // Edits kept while the file was gone need a new timer, as perhaps nobody types again.
      if (sessions.savable().length) saving.restartAutosave()
    }
  }

  async function takeOver() {
    try {
      await sessions.takeOver(state.sessionPath)
    } catch (error) {
      reportDocumentFailure(error)
    }
  }

  // ------------------------------------------------------------------------------ what the pane follows

  watch(
    () => tree.activeFile?.path ?? "",
    (path, previousPath) => {
      // Leaving Markdown counts as well, because the load also saves what is left: from a.md to an
      // image it runs, from one image to the next it does not. An empty path clears the pane.
      const isMarkdown = documentKindOf(path) === "markdown" || documentKindOf(previousPath) === "markdown"
      if (isMarkdown || !path) loading.loadActiveDocument(path, {previousPath})
    },
    {immediate: true},
  )
  watch(
    () => [state.sessionPath, state.text] as const,
    ([path, text]) => {
      if (path) setCurrentDocumentText(path, text)
      refreshDirtyPaths()
    },
  )
  watch(
    () => useThemeStore().editorTheme,
    theme => {
      editorRepo.setTheme(theme)
      source.current()?.setTheme(theme)
    },
  )
  // The caret comes back when a load or another operation is over.
  watch(
    () => !state.isLoading && !state.isPreparing && !state.loadError,
    isReady => {
      // The active file may be one that this pane does not bind, and then the focus is left alone.
      const path = tree.activeFile?.path
      if (isReady && path && samePath(path, state.sessionPath))
        editorRepo.focusCurrentEditor(path, state.mode)
    },
    {flush: "post"},
  )

  // Subscribed before the list is requested, so that changes made in the meantime are not missed.
  const stopNotices = documentsApi.onChange(document => {
    tracker.accept(document)
    refreshDirtyPaths()
  })
  documentsApi.list().then(
    documents => {
      for (const document of documents) tracker.accept(document)
      refreshDirtyPaths()
    },
    () => {},
  )

  onBeforeUnmount(() => {
    // Both come before the disposals: a load that is still waiting finds itself outdated at its
    // next check and binds nothing.
    pane.isUnmounted = true
    pane.generation++
    stopNotices()
    loading.dispose()
    saving.dispose()
    source.dispose()
  })

  return {state, sessions, conflicts, loading, saving, modes, takeOver, reportDocumentFailure}
}

export type MarkdownPane = ReturnType<typeof useMarkdownPane>
