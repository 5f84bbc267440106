import {samePath} from "../../../packages/core"
import {documentLifecycle, type PreparationReason, registerSearchPreparation} from "../../services"
import {useEditorPreferencesStore} from "../../stores"
import {editorRepo} from "../repository"
import type {PaneContext} from "./pane-context"
import type {SourceEditor} from "./source-editor"

/** Hands edits to the host and saves them: after a pause, on request, and before other operations. */
export function createSaving(pane: PaneContext, source: SourceEditor, pendingLoad: () => Promise<unknown>) {
  const {state, sessions} = pane
  const preferences = useEditorPreferencesStore()
  let timer: ReturnType<typeof setTimeout> | undefined

  const stopAutosave = () => clearTimeout(timer)

  function restartAutosave() {
    stopAutosave()
    if (!preferences.autoSave) return
    timer = setTimeout(async () => {
      try {
        await sessions.flushAll()
      } catch (error) {
        pane.report(error)
      }
    }, preferences.autoSaveInterval * 1000)
  }

  /** The editor that the user types in, with the document that it shows. */
  function visibleEditor() {
    const isVisual = state.mode === "wysiwyg"
    const editor = isVisual ? editorRepo.getCurEditor() : source.current()
    const documentId = isVisual
      ? editorRepo.getCurDocumentId()
      : sessions.state(state.sessionPath)?.documentId
    const document = documentId === undefined ? undefined : sessions.find(documentId)
    return document && editor && document.state.writable !== false ? {document, editor} : undefined
  }

  /** Makes sure that everything typed is in its document's session, and the session's edits at the host. */
  async function capturePendingContent() {
    const visible = visibleEditor()
    if (visible) {
      await visible.editor.whenDocumentSettled()
      const text = await visible.editor.getContent()
      if (visibleEditor()?.editor === visible.editor) visible.document.capture(text)
    }
    await sessions.drain()
  }

  /** Saves on the user's request; a file that was deleted is written again. */
  async function flushPendingMarkdown() {
    stopAutosave()
    // The open document is saved whatever became of the others.
    const failure = await capturePendingContent().catch(error => ({error}))
    if (state.sessionPath && sessions.has(state.sessionPath)) await sessions.flush(state.sessionPath, true)
    state.loadError = ""
    if (failure) throw failure.error
  }

  const editors = () => [source.current(), editorRepo.getCurEditor()].filter(editor => editor !== undefined)

  async function prepare(reason: PreparationReason) {
    try {
      // A document that could not be loaded must not hold up the others.
      const isLoaded = await pendingLoad().then(
        () => true,
        () => false,
      )
      if (isLoaded && state.sessionPath) for (const editor of editors()) await editor.prepare()
      state.isPreparing = true
      state.comparison = undefined
      stopAutosave()
      // Always: documents of other tabs may hold edits too.
      if (isLoaded) await capturePendingContent()
      else await sessions.drain()
    } catch (error) {
      state.isPreparing = false
      if (reason !== "mode" && reason !== "detach") throw error
      resume()
    }
  }

  function resume() {
    for (const editor of editors()) editor.resume()
    state.isPreparing = false
    // The preparation stopped it, and perhaps nobody types again.
    if (sessions.savable().length) restartAutosave()
  }

  const stops = [
    documentLifecycle.register({prepare, resume}),
    registerSearchPreparation(async () => {
      if (pane.isUnmounted || state.isLoading) return
      await visibleEditor()?.editor.whenDocumentSettled()
      await sessions.drain()
    }),
  ]

  return {
    restartAutosave,
    capturePendingContent,
    flushPendingMarkdown,
    /** Whether this document may be typed in and saved now. */
    isBlocked: () => state.isLoading || state.isPreparing || state.isReadOnly,
    isBound: (path: string | undefined) =>
      Boolean(path) && samePath(path!, state.sessionPath) && sessions.has(path!),
    dispose() {
      stopAutosave()
      for (const stop of stops) stop()
    },
  }
}

export type Saving = ReturnType<typeof createSaving>
