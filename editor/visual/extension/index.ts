/*
 * Puts together the parts of visual mode for one editor: fields that keep state, plugins that
 * decorate what is visible, and handlers for pointer, scrolling, tables and tooltips. Those that
 * need the editor's context are made anew per call, while the others are shared values.
 */
import type {Extension} from "@codemirror/state"
import type {EditorContext} from "../../context"
import {referenceInvalidationPlugin} from "../../references"
import {linkPreviewPlugin} from "../embeds/link-preview"
import {blockFolding} from "../folding"
import {blockKeeper} from "../live-blocks/keeper"
import {scrollAnchorHandler} from "../live-blocks/scroll-anchor"
import {pointerSelection} from "../pointer"
import {searchMatchField} from "../search-match"
import {caretIntoTable} from "../tables/caret-entry"
import {contextCells} from "../tables/context-cells"
import {tableLinkMarks} from "../tables/link-marks"
import {tableMapping} from "../tables/mapping"
import {tableHistory} from "../tables/table-view"
import {footnoteTooltip} from "../tooltips/footnote"
import {visualDecorationField} from "./decoration-field"
import {inlineDecorationPlugin} from "./inline-decorations"
import {showPageStart} from "./page-start"

export {keepFocusInView, scrollFocusIntoView} from "./keep-focus"

/** What makes an editor show its Markdown as a finished page while its mode is "visual". */
export function visualModeExtension(editor: EditorContext): Extension {
  // The field is made once and used twice: listed below, and handed to the inline plugin, which
  // reads it from the state. A second call would define another field, and reading one that isn't
  // installed throws.
  const blocks = visualDecorationField(editor)
  return [
    referenceInvalidationPlugin(editor),
    searchMatchField,
    blockFolding(editor),
    blockKeeper,
    blocks,
    inlineDecorationPlugin(editor, blocks),
    linkPreviewPlugin(editor),
    pointerSelection,
    scrollAnchorHandler,
    showPageStart,
    tableMapping,
    tableHistory,
    tableLinkMarks,
    contextCells,
    caretIntoTable,
    footnoteTooltip(editor),
  ]
}
