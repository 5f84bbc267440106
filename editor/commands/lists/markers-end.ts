// Which blanks in front of a line's text belong to the text.
import type {EditorState, Line} from "@codemirror/state"
import {
  breakWidth,
  isBlankQuoteLine,
  isListItem,
  listContinuationIndent,
  nodeAt,
  outward,
  quotePrefix,
} from "../../syntax"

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
  if (line.number < 2 || !isBlankQuoteLine(line.text)) return
  if (breakWidth(above(1).text)) source = above(1)
  else if (line.number > 2 && isBlankQuoteLine(above(1).text)) source = above(2)
  if (!source) return
  for (const node of outward(nodeAt(state, source.to, -1))) {
    if (node.name === "Blockquote") return
    if (!isListItem(node)) continue
    const indent = listContinuationIndent(state, node)
    if (indent !== undefined && line.text.startsWith(indent)) return node
  }
}

/** Offset in the line up to which blanks belong to the line's markers, not to its text. */
export function markersEnd(state: EditorState, line: Line) {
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
