import type {EditorState, Line} from "@codemirror/state"
import {
  codeContextAt,
  isBlankQuoteLine,
  isHardBreakTailLine,
  isListItem,
  listContinuationIndent,
  nodeAt,
  outward,
  quotePrefix,
} from "../../syntax"
import {bareQuotedContinuationLine} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"
import {deleteText} from "./delete"
import {isAfterQuoteMarker} from "./join-blocks"

/** The item and the quote, whichever come first, around a line's text. */
function containersOf(state: EditorState, line: Line) {
  const prefix = quotePrefix(line.text)
  const positions = prefix ? [line.to, line.from + prefix.indexOf(">") + 1] : [line.to]
  let quoted = false
  for (const position of positions)
    for (const node of outward(nodeAt(state, position, -1))) {
      if (isListItem(node)) return {item: node, quoted}
      if (node.name !== "Blockquote") continue
      quoted = true
      break
    }
  return {item: itemContinuedBy(state, line), quoted}
}

/** The item that a blank line continues although the tree doesn't show it. */
function itemContinuedBy(state: EditorState, line: Line) {
  const above = (distance: number) => state.doc.line(line.number - distance)
  let source: Line | undefined
  if (isHardBreakTailLine(state, line.number)) source = above(1)
  else if (line.number > 2 && isBlankQuoteLine(line.text) && isBlankQuoteLine(above(1).text))
    source = above(2)
  if (!source) return
  for (const node of outward(nodeAt(state, source.to, -1))) {
    if (node.name === "Blockquote") return
    if (!isListItem(node)) continue
    const indent = listContinuationIndent(state, node)
    if (indent !== undefined && line.text.startsWith(indent)) return node
  }
}

/** Offset in the line up to which blanks belong to the line's markers, not to its text. */
function markersEnd(state: EditorState, line: Line) {
  const {item, quoted} = containersOf(state, line)
  if (item && item.from >= line.from) {
    const marker = item.getChild("Task")?.getChild("TaskMarker") ?? item.getChild("ListMark")
    if (marker) {
      const end = marker.to - line.from
      return /[ \t]/.test(line.text.charAt(end)) ? end + 1 : end
    }
  } else if (item) {
    const indent = listContinuationIndent(state, item)
    if (indent !== undefined && line.text.startsWith(indent)) return indent.length
  }
  return quoted ? quotePrefix(line.text).length : 0
}

/** Backspace after a blank deletes that one blank; the framework would take a whole unit of indentation. */
export function deleteListIndentSpace(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const before = line.text.charAt(caret - line.from - 1)
  if (!/[\s\u200b]/.test(before) || codeContextAt(state, caret)) return false
  if (isAfterQuoteMarker(target) || bareQuotedContinuationLine(state, line.number)) return false
  if (caret - line.from <= markersEnd(state, line)) return false
  return deleteText(target, -1, {from: caret - 1, to: caret})
}
