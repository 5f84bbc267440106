// What is copied without a selection: the caret's line.
import type {EditorState} from "@codemirror/state"
import {breakWidth, ownTextStart, type TextRange} from "../../syntax"
import {isDrawnWhole, linesAround} from "../deletion/whole-lines"
import {leavesWithin} from "../replace/leaves"
import {textAt} from "../replace/text-at"
import {caretBehind} from "./pasting/caret-behind"
import {withoutMark} from "./pasting/inline-text"
import {selectedSlice} from "./selected-source"
import type {Slice} from "./slice"

export interface CopiedLine {
  slice: Slice
  /** What goes when the line is cut. */
  range: TextRange
  /** Where its text ends. */
  end: number
}

const sliceOf = (state: EditorState, {from, to}: TextRange) =>
  selectedSlice(state.update({selection: {anchor: from, head: to}, filter: false}).state)

/** The line with the caret: a whole block, a line of code or one of several in a text. */
export function lineAround(state: EditorState): CopiedLine {
  const {doc, selection} = state
  const {head} = selection.main
  const line = doc.lineAt(head)
  const range = linesAround(state, head)
  const block = textAt(state, head)
  if (block && doc.lineAt(block.from).number < doc.lineAt(block.to).number) {
    const end = line.to - breakWidth(line.text)
    const start = ownTextStart(state, line.from)
    const broken = block.to <= line.to ? doc.line(line.number - 1) : line
    const lineBreak = broken.text.slice(broken.length - breakWidth(broken.text))
    // The marker of an item or quote belongs to all lines.
    const own = withoutMark(sliceOf(state, {from: Math.max(block.from, start), to: end}))
    const text = `${own.text}${lineBreak}\n`
    return {slice: {text, openStart: true, openEnd: true, isLine: true}, range, end}
  }
  const [leaf] = leavesWithin(state, {from: line.from, to: line.to})
  const end = leaf && isDrawnWhole(state, leaf) ? caretBehind(state, leaf.end) : line.to
  // A heading comes with its mark.
  const from = leaf && leaf.start >= line.from ? leaf.start : Math.max(range.from, line.from)
  const text = `${sliceOf(state, {from, to: range.to}).text.replace(/\n+$/, "")}\n`
  return {slice: {text, openStart: false, openEnd: false, isLine: true}, range, end}
}
