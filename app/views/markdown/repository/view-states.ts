import type {QzEditor} from "../../../../editor/api"
import {pathKey} from "../../../../packages/core"
import {type OpenDocument, textFingerprint} from "../../../services"
import {type DocumentViewState, useDocumentViewStateStore} from "../../../stores"
import {readingPosition, showReadingPosition} from "../reading-position"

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

export function captureView(document: OpenDocument, editor: QzEditor): ViewState {
  const {view, mode} = editor
  const {scrollTop: top, scrollLeft: left} = view.scrollDOM
  const area = mode === "visual" ? ".markdown-wysiwyg" : ".markdown-source"
  return {
    document,
    // The place counts: how many pixels lie above it, only those know who have seen all pictures there.
    scroll: {[area]: {top, left, place: readingPosition(view)}},
    selection: isTouched(document) ? editor.getSelectionRange() : undefined,
  }
}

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
export function restoreView(document: OpenDocument, editor: QzEditor) {
  const state = useDocumentViewStateStore().get(document.path)
  if (!state || state.contentDigest !== textFingerprint(document.text)) return
  if (state.hasSelection && editor.restoreSelectionRange(state.selection)) touch(document)
  const place = Object.values(state.scroll).find(({place}) => typeof place === "number")?.place
  if (place) showReadingPosition([editor.view], place as number)
}
