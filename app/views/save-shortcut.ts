import {keyName} from "../../editor/shortcuts"

export interface SaveShortcutHooks {
  /** Whether a save can apply to what the user is working in. */
  available(): boolean
  blocked(): boolean
  conflicted(): boolean
  openConflict(): unknown
  save(): Promise<unknown>
  report(error: unknown): unknown
}

/** Handles Ctrl+S and Cmd+S; one save at a time. */
export function createSaveShortcutHandler(hooks: SaveShortcutHooks) {
  let isSaving = false
  return async (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || keyName(event) !== "s" || !hooks.available()) return
    event.preventDefault()
    if (isSaving) return
    if (hooks.conflicted()) return void hooks.openConflict()
    if (hooks.blocked()) return
    isSaving = true
    try {
      await hooks.save()
    } catch (error) {
      hooks.report(error)
    } finally {
      isSaving = false
    }
  }
}
