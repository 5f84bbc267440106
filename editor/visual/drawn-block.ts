import type {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import type {TextRange} from "../syntax"
import {BlockWidget} from "./live-blocks/block-widget"

/**
 * The block that is drawn in place of its lines and ends (side -1) or begins (1) at a position, or goes around it (0): a
 * caret can stand there, but no letter.
 */
export function drawnBlockBeside(
  state: EditorState,
  position: number,
  side: -1 | 0 | 1,
): TextRange | undefined {
  let block: TextRange | undefined
  // What crosses lines is decorated by the state.
  for (const decorations of state.facet(EditorView.decorations))
    if (typeof decorations !== "function")
      decorations.between(position, position, (from, to, {spec}) => {
        const isBeside = side ? position === (side < 0 ? to : from) : from < position && position < to
        if (from < to && isBeside && spec.block && spec.widget instanceof BlockWidget) block = {from, to}
      })
  return block
}
