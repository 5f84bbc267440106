import {formatShortcut, keyName} from "../../editor/shortcuts"
import {thisSystem} from "../../packages/core"
import {documentLifecycle, untilTypingPauses} from "../services"
import {DocumentError} from "./document-error"

interface SaveShortcutHooks {
  /** Whether a save can apply to what the user is working in. */
  available(): boolean
  blocked(): boolean
  conflicted(): boolean
  openConflict(): unknown
  save(): Promise<unknown>
  report(error: unknown): unknown
}

/** The keys that save, as people read them. */
export const saveKeys = formatShortcut("Mod-s", thisSystem === "mac")

/** Handles Ctrl+S and Cmd+S; one save at a time, and one more for whoever has asked meanwhile. */
export function createSaveShortcutHandler(hooks: SaveShortcutHooks) {
  let isSaving = false
  let isAskedAgain = false
  /** Who saves by habit writes on, and doesn't know of the conflict yet. */
  async function openWhenTypingPauses() {
    await untilTypingPauses()
    if (hooks.conflicted()) hooks.openConflict()
  }
  return async (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || keyName(event) !== "s" || !hooks.available()) return
    event.preventDefault()
    isAskedAgain = isSaving
    if (isSaving) return
    if (hooks.conflicted()) return void hooks.openConflict()
    if (hooks.blocked()) return
    isSaving = true
    try {
      do {
        isAskedAgain = false
        await hooks.save()
      } while (isAskedAgain)
    } catch (error) {
      if (hooks.conflicted()) void openWhenTypingPauses()
      else hooks.report(error)
    } finally {
      isSaving = false
    }
  }
}

/** Tells the user that a save which they asked for has failed, and lets them try again. */
export const reportSaveFailure =
  (path: () => string, save: () => Promise<unknown>) =>
  async (error: unknown): Promise<void> => {
    const context = {reason: "mode" as const, paths: [path()], retryable: true}
    if ((await documentLifecycle.reportError(new DocumentError(path(), error), context)) !== "retry") return
    await save().catch(reportSaveFailure(path, save))
  }
