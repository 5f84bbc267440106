import type {QzEditor} from "../../../../editor/api"
import {pathKey} from "../../../../packages/core"
import {type OpenDocument, textFingerprint} from "../../../services"
import {type DocumentViewState, useDocumentViewStateStore} from "../../../stores"
import {captureScroll, restoreScroll} from "./scroll-positions"

/** How a document is seen at a moment. */
export interface ViewState extends Pick<DocumentViewState, "scroll"> {
  document: OpenDocument
  /** Only where the user has worked in the text. */
  selection?: DocumentViewState["selection"]
}

/** Documents in which the user has worked in this window: their carets are worth coming back to. */
const touched = new Set<string>()

export const touch = ({path}: Pick<OpenDocument, "path">) => touched.add(pathKey(path))
export const isTouched = ({path}: OpenDocument) => touched.has(pathKey(path))

export const captureView = (document: OpenDocument, editor: QzEditor): ViewState => ({
  document,
  scroll: captureScroll(),
  selection: isTouched(document) ? editor.getSelectionRange() : undefined,
})

/** Remembers a view for this window and the next start. */
export function saveView({document, scroll, selection}: ViewState) {
  useDocumentViewStateStore().set(document.path, {
    contentDigest: textFingerprint(document.text),
    hasSelection: selection !== undefined,
    selection: selection ?? {anchor: 0, head: 0},
    scroll,
    updatedAt: Date.now(),
  })
}

/** Brings a view of an earlier time back, as long as the text is still the same. */
export function restoreView(document: OpenDocument, editor: QzEditor, isCurrent: () => boolean) {
  const state = useDocumentViewStateStore().get(document.path)
  if (!state || state.contentDigest !== textFingerprint(document.text)) return
  if (state.hasSelection && editor.restoreSelectionRange(state.selection)) touch(document)
  // Whoever goes to a place of the text from now on, such as a search, puts the selection there.
  const {selection} = editor.view.state
  restoreScroll(state.scroll, () => isCurrent() && editor.view.state.selection === selection)
}
