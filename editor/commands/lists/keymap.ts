import {closeCompletion} from "@codemirror/autocomplete"
import {indentLess, insertTab} from "@codemirror/commands"
import type {EditorView, KeyBinding} from "@codemirror/view"
import {isLocked, sourceRangeOf, visualModeFacet} from "../../syntax"
import {hasChosenCompletion} from "../choosing"
import {replaceSelection} from "../keys/enter"
import {withParsedText} from "../keys/parsed-text"
import {replacingSelection} from "../replace/selection"
import {continueListOnEnter} from "./enter"
import {dedentLine, indentListItems} from "./indent"

const binding = (key: string, run: (view: EditorView) => boolean): KeyBinding => ({
  key,
  run: view => !isLocked(view.state) && withParsedText(run)(view),
})

const breakLine = (view: EditorView) => replaceSelection(view, "  \n")
const isVisual = ({state}: EditorView) => state.facet(visualModeFacet)

/** Blanks in front of selected lines wouldn't show, and with a few more of them headings and quotes were none. */
const isTextSelected = (view: EditorView) =>
  isVisual(view) && !sourceRangeOf(view.state) && !view.state.selection.main.empty

/**
 * The keys of lists and quotes, in both modes. In the visual mode they come after those of the visual mode,
 * which leave to them what concerns list items.
 */
export const listEditingKeymap: readonly KeyBinding[] = [
  binding(
    "Enter",
    view =>
      !hasChosenCompletion(view.state) &&
      replacingSelection(target => continueListOnEnter(target, isVisual(view)))(view),
  ),
  binding("Shift-Enter", breakLine),
  binding("Mod-Enter", breakLine),
  binding("Tab", view => {
    closeCompletion(view)
    return indentListItems(1, isVisual(view))(view) || isTextSelected(view) || insertTab(view)
  }),
  binding(
    "Shift-Tab",
    view =>
      indentListItems(-1, isVisual(view))(view) || (isVisual(view) && dedentLine(view)) || indentLess(view),
  ),
]
