import type {EditorState, Line} from "@codemirror/state"
import {isBlankQuoteLine, isFootnoteText, isHardBreakTailLine, isTextBlock, nodeAt, outward} from "../syntax"
import {outsideMarksAt, splitPointAt} from "./inline-markup/split"
import {insertStructure} from "./insert"
import {gapBelow} from "./paragraph-gaps"
import type {CommandTarget} from "./target"

/** The heading in whose text the caret is, and whether that begins there. */
function headingAt(state: EditorState) {
  const {head} = state.selection.main
  const node = [...outward(nodeAt(state, head, -1))].find(({name}) => name.startsWith("ATXHeading"))
  const mark = node?.getChild("HeaderMark")
  // Its text can begin with formatting.
  const caret = outsideMarksAt(state, head)
  if (!node || !mark || head < mark.to || !state.sliceDoc(caret, node.to).trim()) return
  return {node, isStart: !state.sliceDoc(mark.to, caret).trim()}
}

/** The text of a footnote in which the caret is. */
function footnoteAt(state: EditorState) {
  const node = [...outward(nodeAt(state, state.selection.main.head, -1))].find(isTextBlock)
  return node && isFootnoteText(state, node) ? node : undefined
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
  const heading = headingAt(state)
  if (heading?.isStart)
    return insertStructure(target, {
      from: heading.node.from,
      insert: lineBreak,
      caret: from + lineBreak.length,
    })
  const ended = heading?.node ?? footnoteAt(state)
  const {before = "", after = "", ...split} = splitPointAt(state, from)
  return insertStructure(target, {
    ...split,
    insert: split.close + before + lineBreak + after + split.open,
    // What is no heading or footnote any more would go on in text right below.
    further: ended ? [{from: state.doc.lineAt(ended.to).to, insert: gapBelow(state, ended)}] : [],
  })
}
