import {EditorView} from "@codemirror/view"
import {samePath} from "../../../packages/core"
import {
  type AppEvents,
  appEvents,
  assertCurrent,
  registerTextNavigator,
  type TextLocation,
} from "../../services"
import {editorRepo} from "./repository"
import type {ViewContext} from "./view-context"

/** Pixels above a heading that somebody jumps to. */
const JUMP_MARGIN = 32

/** Shows the places of the document that other parts of the window ask for. */
export function createNavigation({state}: ViewContext) {
  /** The document, if it is the one at the path and can be seen. */
  function documentAt(path: string) {
    const isSeen = !state.isLoading && !state.isPreparing && !state.loadError && !state.isMissing
    return isSeen && state.document && samePath(state.document.path, path) ? state.document : undefined
  }

  /** Shows what a search has found. */
  async function revealText(location: TextLocation): Promise<boolean> {
    const document = documentAt(location.path)
    if (!document) return false
    await editorRepo.settle()
    // What can't be handed over makes the document unsaved: then the location is an old one.
    await document.client.drain().catch(() => {})
    assertCurrent(location, document.client)
    const editor = documentAt(location.path) && editorRepo.getCurEditor()
    if (!editor?.goToFound(location.normalizedStart, location.normalizedEnd)) return false
    editorRepo.rememberCurrentSelection()
    return true
  }

  function jumpToHeading({path, id}: AppEvents["markdown-outline-jump"]) {
    const editor = documentAt(path) && editorRepo.getCurEditor()
    if (!editor) return
    editor.jumpToPosition(id)
    editorRepo.getPreview()?.view.dispatch({
      effects: EditorView.scrollIntoView(id, {y: "start", yMargin: JUMP_MARGIN}),
    })
    editorRepo.rememberCurrentSelection()
  }

  const stops = [registerTextNavigator(revealText), appEvents.on("markdown-outline-jump", jumpToHeading)]

  return {
    dispose() {
      for (const stop of stops) stop()
    },
  }
}
