import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {type CodeContext, closingFence, codeContextAt, enclosing, rawLineStart} from "../../syntax"
import {type CommandTarget, editableCaret, moveCaret} from "../target"
import {type Direction, deleteText} from "./delete"

/**
 * What joins a line of code with the next one. A blank line may lack what the others begin with: the next one brings its
 * own.
 */
function betweenLines(state: EditorState, {node, prefix}: CodeContext, line: Line) {
  const next = state.doc.line(line.number + 1)
  const start = rawLineStart(state, node, next)
  return line.text.startsWith(prefix)
    ? {from: line.to, to: start}
    : {from: line.from, to: next.from, caret: line.from + start - next.from}
}

/** Backspace in a fenced block: never eats into what stands before the code, removes the block once it is empty. */
export function codeBodyBackspace(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  const {state} = target
  const code = caret === undefined ? undefined : codeContextAt(state, caret)
  if (caret === undefined || !code?.fenced) return false
  const {doc} = state
  const line = doc.lineAt(caret)
  const {prefix} = code

  if (prefix && caret <= code.to && line.text.startsWith(prefix)) {
    const textStart = line.from + prefix.length
    if (caret <= textStart && line.from > code.bodyFrom)
      return deleteText(target, -1, betweenLines(state, code, doc.line(line.number - 1)))
    if (caret > textStart && !state.sliceDoc(textStart, caret).trim())
      return deleteText(target, -1, {from: caret - 1, to: caret})
  }
  if (caret !== code.from) return false
  if (code.from === code.to) {
    const {from, to} = code.node
    target.dispatch(
      state.update({
        changes: {from, to},
        selection: {anchor: from},
        scrollIntoView: true,
        userEvent: "delete",
      }),
    )
  } else if (caret === line.to) deleteText(target, -1, {...betweenLines(state, code, line), alone: true})
  return true
}

/** Delete at the end of a line of code: takes the next line's quote markers along, and never the closing fence. */
export function codeBodyDelete(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  const {state} = target
  const code = caret === undefined ? undefined : codeContextAt(state, caret)
  if (caret === undefined || !code?.fenced || caret > code.to) return false
  if (caret === code.to) return closingFence(code.node) !== null
  const line = state.doc.lineAt(caret)
  return code.prefix !== "" && caret === line.to && deleteText(target, 1, betweenLines(state, code, line))
}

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
    if (anchor !== undefined && (anchor - caret) * direction > 0) moveCaret(target, anchor)
    return true
  }
