import type {EditorState} from "@codemirror/state"
import {codeContextAt, isMathBlock} from "../../../syntax"
import {blockEndingAt} from "../../beside-block"

/** Where a caret shows that comes behind a block: the lines of fences are hidden, but a formula is drawn with them. */
export function caretBehind(state: EditorState, position: number): number {
  const block = blockEndingAt(state, position)
  if (block?.name !== "FencedCode") return position
  const isDrawn = isMathBlock(state, block) && block.parent?.name === "Document"
  return isDrawn ? position : (codeContextAt(state, block.from)?.to ?? position)
}
