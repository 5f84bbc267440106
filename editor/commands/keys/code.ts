import type {Command, EditorView} from "@codemirror/view"
import {type CodeContext, codeContextAt, isLocked, visualModeFacet} from "../../syntax"
import {insertStructure} from "../insert"
import {type CommandTarget, editableCaret, moveCaret} from "../target"

/** A command of the visual mode for a caret in a block of code. */
export const inCode =
  (command: (view: EditorView, code: CodeContext) => boolean): Command =>
  view => {
    const {state} = view
    if (!state.facet(visualModeFacet) || isLocked(state)) return false
    const code = codeContextAt(state)
    return code !== undefined && !code.inline && command(view, code)
  }

/** Opens a new paragraph below the block. */
export const leaveCode = (target: CommandTarget, {node, prefix}: CodeContext): true =>
  insertStructure(target, {from: node.to, insert: `\n${prefix}\n${prefix}`})

export function selectCode({state, dispatch}: CommandTarget, {from, to}: CodeContext): true {
  dispatch(state.update({selection: {anchor: from, head: to}, userEvent: "select"}))
  return true
}

export type ArrowKey = "ArrowLeft" | "ArrowRight" | "ArrowUp" | "ArrowDown"

/** An arrow key at the edge of the code goes past the fence. */
export function leaveCodeBlockArrow(
  target: CommandTarget,
  {node, from, to}: CodeContext,
  key: ArrowKey,
): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const backward = key === "ArrowUp" || key === "ArrowLeft"
  const edge = key === "ArrowUp" ? line.from : key === "ArrowDown" ? line.to : caret
  if (backward ? edge > from : edge < to) return false
  const anchor = backward ? Math.max(0, node.from - 1) : Math.min(state.doc.length, node.to + 1)
  if (anchor >= node.from && anchor <= node.to) return false
  return moveCaret(target, anchor)
}
