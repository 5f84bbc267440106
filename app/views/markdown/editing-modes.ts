import type {EditorView} from "@codemirror/view"
import {nextTick, watch} from "vue"
import {keyboardOf} from "../../../editor/keyboard"
import {documentLifecycle} from "../../services"
import {type EditingMode, useAppStore, useEditorPreferencesStore} from "../../stores"
import {readingPosition, scrollToReadingPosition} from "./reading-position"
import {editorRepo} from "./repository"
import type {ViewContext} from "./view-context"

/** The modes that there are now, in the order of their keys. */
export const editingModes: readonly EditingMode[] = ["wysiwyg", "split", "source"]

/**
 * Switches the document between its page, its source and both beside each other.
 * @param readHalf answers in which half of the split view the user reads
 */
export function createEditingModes(view: ViewContext, readHalf: () => EditorView | undefined) {
  const {state} = view
  const preferences = useEditorPreferencesStore()

  const isRefused = () =>
    state.isLarge ||
    state.isLoading ||
    state.document?.facts.condition === "conflict" ||
    Boolean(state.loadError)

  async function switchEditingMode(target: EditingMode) {
    if (isRefused() || target === state.mode || !editingModes.includes(target)) return
    const {document} = state
    await documentLifecycle.run("mode", async () => {
      if (state.document !== document) throw new Error("Document binding changed")
      const left = editorRepo.getCurEditor()
      const position = left && readingPosition(readHalf() ?? left.view)
      const caret = left?.view.state.selection.main.head
      state.mode = target
      await nextTick()
      if (!document || position === undefined || caret === undefined) return
      view.showDocument(document)
      const length = editorRepo.getCurEditor()?.view.state.doc.length ?? 0
      const effects = scrollToReadingPosition(position, length)
      editorRepo.getCurEditor()?.view.dispatch({selection: {anchor: caret}, effects})
      editorRepo.getPreview()?.view.dispatch({effects})
    })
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
    if (state.mode !== mode) return // the user has gone on to another one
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
