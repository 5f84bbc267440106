import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {closingFence, enclosing} from "../../syntax"
import {type CommandTarget, editableCaret} from "../target"
import type {Direction} from "./delete"

/** Whether a letter is one of those that hold a block together: a fence's, or on the lines around properties. */
function isBlockEnd(state: EditorState, node: SyntaxNode, letter: number) {
  if (node.name === "FrontMatter")
    return letter <= state.doc.lineAt(node.from).to || letter >= state.doc.lineAt(node.to).from - 1
  const closing = closingFence(node)
  return closing !== null && (letter < node.firstChild!.to || letter >= closing.from)
}

/** Where a block shows as source, its fences stay: without one, the rest of the note would be code. */
export const keepBlockEnds =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const letter = direction < 0 ? caret - 1 : caret
    const node = enclosing(target.state, letter, 1, "FencedCode", "FrontMatter")
    return node !== undefined && isBlockEnd(target.state, node, letter)
  }
