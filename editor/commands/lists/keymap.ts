import {closeCompletion, completionStatus} from "@codemirror/autocomplete"
import {indentLess, insertTab} from "@codemirror/commands"
import type {EditorView, KeyBinding} from "@codemirror/view"
import {replaceSelection} from "../keys/enter"
import {withParsedText} from "../keys/parsed-text"
import {replacingSelection} from "../target"
import {continueListOnEnter} from "./enter"
import {dedentLine, indentListItems} from "./indent"

/**
 * The keys of lists and quotes, in both modes. In the visual mode they come after those of the visual mode,
 * which leave to them what concerns list items.
 * @param enabled whether the keys are in force at the moment
 * @param visual whether the editor shows the visual mode
 */
export function listEditingKeymap(enabled: () => boolean, visual: () => boolean): KeyBinding[] {
  const binding = (key: string, run: (view: EditorView) => boolean): KeyBinding => ({
    key,
    run: view => enabled() && !view.composing && !view.state.readOnly && withParsedText(run)(view),
  })
  const breakLine = (view: EditorView) => replaceSelection(view, "  \n")
  return [
    binding(
      "Enter",
      view =>
        completionStatus(view.state) !== "active" &&
        replacingSelection(target => continueListOnEnter(target, visual()))(view),
    ),
    binding("Shift-Enter", breakLine),
    binding("Mod-Enter", breakLine),
    binding("Tab", view => {
      closeCompletion(view)
      return indentListItems(1, visual())(view) || insertTab(view)
    }),
    binding(
      "Shift-Tab",
      view => indentListItems(-1, visual())(view) || (visual() && dedentLine(view)) || indentLess(view),
    ),
  ]
}
