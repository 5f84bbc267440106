import type {EditorState, Line} from "@codemirror/state"
import {rawLineStart} from "../code-context"
import {leadingIndentWidth, quotePrefix} from "../lines"
import {readItemLine} from "../list-marker"
import {isListItem, isRawBlock, listContinuationIndent, nodeAt, outward} from "../nodes"
import {quotedListContinuationLine} from "../text-blocks"

interface LineContentStart {
  line: Line
  /** Where the line's own text begins. */
  to: number
  /** Whether the line begins a list item. */
  listItemStart?: true
}

/** Where the text of a line in a list or quote begins, behind the markers that the visual mode doesn't show. */
export function lineContentStart(state: EditorState, position: number): LineContentStart | undefined {
  const line = state.doc.lineAt(position)
  const continued = quotedListContinuationLine(state, line.number)
  const indent = continued && listContinuationIndent(state, continued)
  if (indent !== undefined) return {line, to: line.from + indent.length}

  const quote = quotePrefix(line.text)
  const blanks = /^[ \t]*/.exec(line.text.slice(quote.length))![0]
  const group = readItemLine(line.text)
  let width = group ? group.lead.length + group.marker.length + group.blanks.length : quote.length
  let inContainer = false
  for (const node of outward(nodeAt(state, Math.min(line.to, line.from + width), -1))) {
    if (isRawBlock(node)) {
      const to = rawLineStart(state, node, line)
      return to > line.from ? {line, to} : undefined
    }
    if (node.name === "Blockquote") inContainer = true
    if (!isListItem(node)) continue
    inContainer = true
    if (!group) width = quote.length + blanks.length
    else if (node.from >= line.from) {
      const marker = node.getChild("Task")?.getChild("TaskMarker") ?? node.getChild("ListMark")
      const end = marker?.to ?? node.from
      const gap = leadingIndentWidth(line.text.slice(end - line.from))
      return {line, to: end + gap, listItemStart: true}
    }
  }
  return inContainer && width ? {line, to: line.from + width} : undefined
}

const footnoteLabel = /^\[\^[^\]]+\]:[ \t]*/

/**
 * Where a line's text begins: behind the markers of quotes and lists, and behind the mark of a heading or the label of a
 * footnote, which can show.
 */
export function lineTextStart(state: EditorState, position: number): number {
  const line = state.doc.lineAt(position)
  const start = lineContentStart(state, position)?.to ?? line.from
  for (const node of outward(nodeAt(state, line.to, -1))) {
    const mark = node.name.startsWith("ATXHeading") ? node.getChild("HeaderMark") : null
    if (mark) return mark.to + /^[ \t]*/.exec(line.text.slice(mark.to - line.from))![0].length
    if (node.name === "Paragraph" && node.from === start)
      return start + (footnoteLabel.exec(line.text.slice(start - line.from))?.[0].length ?? 0)
  }
  return start
}

/** Whether nothing but the marks of quotes and lists stands beside a range on its lines. */
export function standsAlone(state: EditorState, from: number, to: number) {
  const first = state.doc.lineAt(from)
  const last = state.doc.lineAt(to)
  const start = Math.min(from, lineContentStart(state, first.from)?.to ?? first.from)
  return !state.sliceDoc(start, from).trim() && !state.sliceDoc(to, last.to).trim()
}
