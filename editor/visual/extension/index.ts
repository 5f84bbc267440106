import type {Extension} from "@codemirror/state"
import type {EditorContext} from "../../context"
import {referenceInvalidationPlugin} from "../../references"
import {linkPreviewPlugin} from "../embeds/link-preview"
import {blockKeeper} from "../live-blocks/keeper"
import {scrollAnchorHandler} from "../live-blocks/scroll-anchor"
import {searchMatchField} from "../search-match"
import {caretIntoTable} from "../tables/caret-entry"
import {tableMapping} from "../tables/mapping"
import {visualDecorationField} from "./decoration-field"
import {inlineDecorationPlugin} from "./inline-decorations"
import {lineSelection} from "./line-selection"
import {showPageStart} from "./page-start"
import {pointerPress} from "./press"

export {keepFocusInView, scrollFocusIntoView} from "./keep-focus"

/** What makes an editor show its Markdown as a finished page while its mode is "visual". */
export function visualModeExtension(editor: EditorContext): Extension {
  const blocks = visualDecorationField(editor)
  return [
    referenceInvalidationPlugin(editor),
    searchMatchField,
    blockKeeper,
    blocks,
    inlineDecorationPlugin(editor, blocks),
    linkPreviewPlugin(editor),
    pointerPress,
    lineSelection,
    scrollAnchorHandler,
    showPageStart,
    tableMapping,
    caretIntoTable,
  ]
}
