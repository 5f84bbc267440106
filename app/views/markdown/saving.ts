import type {QzEditor} from "../../../editor/api"
import {
  AutosaveTimer,
  documentLifecycle,
  type PreparationReason,
  registerSearchPreparation,
} from "../../services"
import {useEditorPreferencesStore} from "../../stores"
import {editorRepo} from "./repository"
import type {ViewContext} from "./view-context"

/** Hands edits to the host and saves them: after a pause, on request, and before other operations. */
export function createSaving(view: ViewContext, pendingLoad: () => Promise<unknown>) {
  const {state, documents} = view
  const preferences = useEditorPreferencesStore()
  const autosave = new AutosaveTimer(() => void saveAll())
  /** Frozen until the operation is over. */
  let held: QzEditor | undefined

  function restartAutosave() {
    if (preferences.autoSave && documents.savable().length) autosave.restart(preferences.autoSaveInterval)
    else autosave.stop()
  }

  /** Saves without being asked. What cannot be saved stays in its document. */
  async function saveAll() {
    try {
      await documents.flushAll()
    } catch (error) {
      view.report(error)
    }
  }

  /** Makes sure that everything typed is in its document, and the edits of all documents at the host. */
  async function capturePendingContent() {
    await editorRepo.settle()
    await documents.drain()
  }

  /** Saves on the user's request; a file that was deleted is written again. */
  async function flushPendingMarkdown() {
    autosave.stop()
    // The open document is saved whatever became of the others.
    const failure = await capturePendingContent().catch(error => ({error}))
    try {
      if (state.document) await documents.flush(state.document, true)
    } finally {
      restartAutosave() // for the others
    }
    if (failure) throw failure.error
  }

  async function prepare(reason: PreparationReason) {
    try {
      // A document that could not be loaded must not hold up the others.
      await pendingLoad().catch(() => {})
      const editor = editorRepo.getCurEditor()
      // To show another document, this one needs no freezing: it goes on taking what its editor reports.
      if (reason !== "detach" || editor?.isComposing) {
        held = editor
        // Without the keyboard, input that is being composed would be cut off.
        if (!editor?.isComposing) state.isPreparing = true
        await held?.prepare()
        state.isPreparing = true
        state.comparison = undefined
        autosave.stop()
      }
      // Always: documents of other tabs may hold edits too.
      await capturePendingContent()
    } catch (error) {
      state.isPreparing = false
      if (reason !== "mode" && reason !== "detach") throw error
      resume()
    }
  }

  function resume() {
    if (held && !held.destroyed) held.resume()
    held = undefined
    state.isPreparing = false
    // The preparation stopped it, and perhaps nobody types again.
    restartAutosave()
  }

  const stops = [
    documentLifecycle.register({prepare, resume}),
    registerSearchPreparation(async () => {
      if (!view.isUnmounted && !state.isLoading) await capturePendingContent()
    }),
  ]

  return {
    restartAutosave,
    saveAll,
    capturePendingContent,
    flushPendingMarkdown,
    dispose() {
      autosave.stop()
      for (const stop of stops) stop()
    },
  }
}

export type Saving = ReturnType<typeof createSaving>
