// Keys inside a block of code.
import {indentLess, indentMore, insertTab} from "@codemirror/commands"
import type {StateCommand} from "@codemirror/state"
import type {CodeContext} from "../../syntax"
import {runInCodeBlock} from "../fences/run-in-code"
import {insertStructure} from "../insert"
import {type CommandTarget, editableCaret} from "../target"

export function indentCode(target: CommandTarget, code: CodeContext): boolean {
  const {doc, selection} = target.state
  const {from, to} = selection.main
  return doc.lineAt(from).number === doc.lineAt(to).number
    ? insertTab(target)
    : runInCodeBlock(target, code, indentMore, true)
}

export const dedentCode = (target: CommandTarget, code: CodeContext): boolean =>
  code.prefix ? runInCodeBlock(target, code, indentLess, true) : (indentLess as StateCommand)(target)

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
  target.dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
  return true
}
