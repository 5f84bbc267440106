import {findHeadingOccurrence} from "../../../editor/markdown/heading-labels"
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

/** Shows the places of the document that other parts of the window ask for. */
export function createNavigation({state}: ViewContext) {
  /** The document, if it is the one at the path and can be seen. */
  function documentAt(path: string) {
    const isSeen = !state.isLoading && !state.isPreparing && !state.loadError && !state.isMissing
    return isSeen && state.document && samePath(state.document.path, path) ? state.document : undefined
  }

  /** Selects what a search has found. */
  async function revealText(location: TextLocation): Promise<boolean> {
    const document = documentAt(location.path)
    if (!document) return false
    await editorRepo.settle()
    // What can't be handed over makes the document unsaved: then the location is an old one.
    await document.client.drain().catch(() => {})
    assertCurrent(location, document.client)
    const editor = documentAt(location.path) && editorRepo.getCurEditor()
    if (!editor?.revealSourceSelection(location.normalizedStart, location.normalizedEnd)) return false
    editorRepo.rememberCurrentSelection()
    return true
  }

  function jumpToHeading({path, id, label, occurrence}: AppEvents["markdown-outline-jump"]) {
    const editor = documentAt(path) && editorRepo.getCurEditor()
    if (!editor) return
    // The outline of the page tells where its headings are; that of the source only counts them.
    const position =
      state.mode === "source"
        ? findHeadingOccurrence(editor.view.state.doc.toString(), label, occurrence)?.offset
        : id
    if (position === undefined) return
    editor.jumpToPosition(position)
    editorRepo.rememberCurrentSelection()
  }

  function enterText({path}: AppEvents["document/enter"]) {
    editorRepo.expectUser(path)
    if (documentAt(path)) editorRepo.focusCurrentEditor()
  }

  const stops = [
    registerTextNavigator(revealText),
    appEvents.on("markdown-outline-jump", jumpToHeading),
    appEvents.on("document/enter", enterText),
  ]

  return {
    dispose() {
      for (const stop of stops) stop()
    },
  }
}
