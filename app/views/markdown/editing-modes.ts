import {nextTick, watch} from "vue"
import {keyboardOf} from "../../../editor/keyboard"
import {documentLifecycle} from "../../services"
import {type EditingMode, useAppStore, useEditorPreferencesStore} from "../../stores"
import {editingModes} from "./mode-shortcut"
import {readingPosition, showReadingPosition} from "./reading-position"
import {editorRepo} from "./repository"
import type {ScrollSync} from "./split/scroll-sync"
import type {ViewContext} from "./view-context"

/** Switches the document between its page, its source and both beside each other. */
export function createEditingModes(view: ViewContext, scrollSync: ScrollSync) {
  const {state} = view
  const preferences = useEditorPreferencesStore()

  const isRefused = () =>
    state.isLarge ||
    state.isLoading ||
    state.document?.facts.condition === "conflict" ||
    Boolean(state.loadError)

  /** The mode that was asked for last, while it is being prepared. */
  let coming: EditingMode | undefined

  async function switchEditingMode(target: EditingMode) {
    if (isRefused() || target === (coming ?? state.mode) || !editingModes.includes(target)) return
    coming = target
    const {document} = state
    const left = editorRepo.getCurEditor()?.view
    // Before the preparation, which draws the page anew.
    const position = left && readingPosition(scrollSync.readHalf() ?? left)
    const change = async () => {
      if (state.document !== document) throw new Error("Document binding changed")
      if (coming !== target || target === state.mode) return
      const selection = left?.state.selection
      state.mode = target
      await nextTick()
      if (!document || position === undefined) return
      view.showDocument(document)
      const shown = [editorRepo.getCurEditor(), editorRepo.getPreview()].flatMap(editor => editor?.view ?? [])
      shown[0]?.dispatch({selection})
      scrollSync.hold(showReadingPosition(shown, position))
    }
    try {
      await documentLifecycle.run("mode", change)
    } finally {
      if (coming === target) coming = undefined
    }
  }

  /** The user's request: the next documents open in this mode too. */
  async function requestEditingMode(mode: EditingMode) {
    if (isRefused() || !editingModes.includes(mode)) return
    try {
      await switchEditingMode(mode)
    } catch (error) {
      console.error("Editing mode unchanged", error) // the lifecycle has told the user
      return
    }
    if (coming || state.mode !== mode) return // the user has gone on to another one
    // Whoever wrote before goes on by themselves.
    if (keyboardOf(document).isFree) editorRepo.getCurEditor()?.focus()
    if (preferences.editingMode === mode) return
    preferences.setEditingMode(mode)
    await useAppStore().saveSetting()
  }

  // The preferences dialog, which keeps the keyboard, may have changed it.
  watch(
    () => preferences.editingMode,
    mode => switchEditingMode(mode).catch(error => console.error("Editing mode unchanged", error)),
  )

  return {requestEditingMode}
}
