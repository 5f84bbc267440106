import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {closingFence, codeContextAt, enclosing} from "../../syntax"
import {type CommandTarget, editableCaret} from "../target"
import type {Direction} from "./delete"

/** Whether a letter is one of those that hold a block together: a fence's, or on the lines around properties. */
function isBlockEnd(state: EditorState, node: SyntaxNode, letter: number) {
  if (node.name === "FrontMatter")
    return letter <= state.doc.lineAt(node.from).to || letter >= state.doc.lineAt(node.to).from - 1
  const closing = closingFence(node)
  return closing !== null && (letter < node.firstChild!.to || letter >= closing.from)
}

/**
 * Fences stay, since without one the rest of the note would be code: from outside, Backspace and Delete lead into it.
 * So do the lines around properties.
 */
export const keepBlockEnds =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const {state} = target
    const letter = direction < 0 ? caret - 1 : caret
    const node = enclosing(state, letter, 1, "FencedCode", "FrontMatter")
    if (!node || !isBlockEnd(state, node, letter)) return false
    const code = codeContextAt(state, node.from)
    const anchor = direction < 0 ? code?.to : code?.from
    if (anchor !== undefined && (anchor - caret) * direction > 0)
      target.dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
    return true
  }
