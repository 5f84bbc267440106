import {EditorView} from "@codemirror/view"
import {nextTick} from "vue"
import type {QzEditor} from "../../../editor/api"
import {appEvents, documentLifecycle} from "../../services"
import {type EditingMode, useAppStore, useEditorPreferencesStore} from "../../stores"
import {editorRepo} from "../repository"
import type {PaneContext} from "./pane-context"
import type {SourceEditor} from "./source-editor"

/** The modes that there are now, in the order of their keys. */
export const editingModes: readonly EditingMode[] = ["wysiwyg", "source"]

/** The text position at the top of a view. */
function topPosition({view}: QzEditor): number {
  const top = view.scrollDOM.getBoundingClientRect().top - view.documentTop
  return view.lineBlockAtHeight(Math.max(0, top)).from
}

const scrollToTop = ({view}: QzEditor, position: number) =>
  view.dispatch({effects: EditorView.scrollIntoView(Math.min(position, view.state.doc.length), {y: "start"})})

/** Switches the document between the visual editor and its source. */
export function createEditingModes(pane: PaneContext, source: SourceEditor) {
  const {state, sessions} = pane

  const isRefused = () => state.isLarge || state.isLoading || state.inConflict || state.loadError !== ""

  async function switchEditingMode(target: EditingMode) {
    if (isRefused() || target === state.mode || !editingModes.includes(target)) return
    const {generation} = pane
    const path = state.sessionPath
    let focused: QzEditor | undefined
    await documentLifecycle.run("mode", async () => {
      const visual = editorRepo.getCurEditor()
      if (generation !== pane.generation || path !== state.sessionPath)
        throw new Error("Document binding changed")
      const left = state.mode === "source" ? source.current() : visual
      const position = left && topPosition(left)
      const caret = left?.view.state.selection.main.head
      if (path) state.text = sessions.text(path) ?? state.text
      if (target !== "source") visual?.synchronizeContent(state.text)
      state.mode = target
      visual?.setReadOnly(state.isReadOnly || target === "source")
      if (path) sessions.rendered(path, state.text)
      await nextTick()
      if (target === "source") source.mount()
      else source.destroy()
      const shown = target === "source" ? source.current() : visual
      if (shown && caret !== undefined)
        shown.view.dispatch({selection: {anchor: Math.min(caret, shown.view.state.doc.length)}})
      if (shown && position !== undefined) scrollToTop(shown, position)
      focused = shown
      if (path) appEvents.emitSync("editing-file/change", {path})
    })
    // Only now, since nothing in the pane takes the focus while it is prepared.
    await nextTick()
    focused?.focus()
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
    const preferences = useEditorPreferencesStore()
    if (preferences.editingMode === mode) return
    preferences.setEditingMode(mode)
    await useAppStore().saveSetting()
  }

  return {switchEditingMode, requestEditingMode}
}
