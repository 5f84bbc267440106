import type {QzEditor} from "../../../editor/api"
import {documentLifecycle, type PreparationReason, registerSearchPreparation} from "../../services"
import {editorRepo} from "./repository"
import type {ViewContext} from "./view-context"

/** Hands edits to the host and saves them, on request and before other operations. */
export function createSaving(view: ViewContext, pendingLoad: () => Promise<unknown>) {
  const {state, documents} = view
  /** Frozen until the operation is over. */
  let held: QzEditor | undefined

  /** Makes sure that everything typed is in its document, and the edits of all documents at the host. */
  async function capturePendingContent() {
    await editorRepo.settle()
    await documents.drain()
  }

  /** Saves on the user's request; a file that was deleted is written again. */
  async function flushPendingMarkdown() {
    // The open document is saved whatever became of the others.
    const failure = await capturePendingContent().catch(error => ({error}))
    await state.document?.save(true)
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
  }

  const stops = [
    documentLifecycle.register({prepare, resume}),
    registerSearchPreparation(async () => {
      if (!view.isUnmounted && !state.isLoading) await capturePendingContent()
    }),
  ]

  return {
    capturePendingContent,
    flushPendingMarkdown,
    dispose() {
      for (const stop of stops) stop()
    },
  }
}

export type Saving = ReturnType<typeof createSaving>
