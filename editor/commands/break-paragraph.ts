import type {EditorState, Line} from "@codemirror/state"
import {isBlankQuoteLine, isHardBreakTailLine, nodeAt, outward} from "../syntax"
import {outsideMarksAt, splitPointAt} from "./inline-markup/split"
import {insertStructure} from "./insert"
import type {CommandTarget} from "./target"

/** Start of the heading whose text begins at the caret. */
function headingStart({state}: CommandTarget): number | undefined {
  const {main} = state.selection
  const heading = [...outward(nodeAt(state, main.head, -1))].find(({name}) => name.startsWith("ATXHeading"))
  const mark = heading?.getChild("HeaderMark")
  if (!main.empty || !mark || main.head < mark.to) return
  // Its text can begin with formatting.
  const caret = outsideMarksAt(state, main.head)
  if (!state.sliceDoc(caret, heading!.to).trim()) return
  return state.sliceDoc(mark.to, caret).trim() ? undefined : heading!.from
}

/** Whether a line break has left the line empty. */
export const isEmptyAfterBreak = (state: EditorState, line: Line) =>
  isBlankQuoteLine(line.text) && isHardBreakTailLine(state, line.number)

/**
 * Begins a new paragraph at the caret. Text on both sides keeps its formatting.
 * @param prefix what the paragraph's lines begin with
 * @param blank the same for the blank line above it
 */
export function breakParagraph(target: CommandTarget, prefix: string, blank = prefix): true {
  const {state} = target
  const {from, to, empty} = state.selection.main
  const line = state.doc.lineAt(from)
  // The empty line then separates the paragraphs.
  const lineBreak = isEmptyAfterBreak(state, line) ? `\n${prefix}` : `\n${blank}\n${prefix}`
  if (!empty) return insertStructure(target, {from, to, insert: lineBreak})
  // In front of a heading's text, the heading moves down as it is.
  const heading = headingStart(target)
  if (heading !== undefined)
    return insertStructure(target, {from: heading, insert: lineBreak, caret: from + lineBreak.length})
  const split = splitPointAt(state, from)
  return insertStructure(target, {...split, insert: split.close + lineBreak + split.open})
}
