import type {EditorState, Line} from "@codemirror/state"
import {rawLineStart} from "../code-context"
import {leadingIndentWidth, quotePrefix} from "../lines"
import {readItemLine} from "../list-marker"
import {
  isListItem,
  isRawBlock,
  isTextBlock,
  listContinuationIndent,
  nodeAt,
  outward,
  type TextRange,
} from "../nodes"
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

/** Where a line's own text begins, in a list or quote or not. */
export const ownTextStart = (state: EditorState, position: number): number =>
  lineContentStart(state, position)?.to ?? state.doc.lineAt(position).from

const textMark = /^([ \t]*)(?:#{1,6}[ \t]+|\[\^[^\]]+\]:[ \t]*)/

/**
 * The mark of a heading or the label of a footnote that a line's text stands behind, with the blanks there. Without text, a
 * heading's mark isn't read as one yet.
 */
export function textMarkOn(state: EditorState, position: number): TextRange | undefined {
  const line = state.doc.lineAt(position)
  const start = ownTextStart(state, position)
  const text = line.text.slice(start - line.from)
  const [mark, blanks] = textMark.exec(text) ?? []
  if (!mark) return
  const from = start + blanks!.length
  const block = [...outward(nodeAt(state, from + 1, -1))].find(isTextBlock)
  const beginsText = text[blanks!.length] === "#" ? mark === text : block?.from === from
  const isMark = block?.name === "Paragraph" ? beginsText : block?.name.startsWith("ATXHeading")
  return isMark ? {from, to: start + mark.length} : undefined
}

/**
 * Where a line's text begins: behind the markers of quotes and lists, and behind the mark of a heading or the label of a
 * footnote, which can show.
 */
export const lineTextStart = (state: EditorState, position: number): number =>
  textMarkOn(state, position)?.to ?? ownTextStart(state, position)

/** Whether nothing but the marks of quotes and lists stands beside a range on its lines. */
export function standsAlone(state: EditorState, from: number, to: number) {
  const first = state.doc.lineAt(from)
  const last = state.doc.lineAt(to)
  const start = Math.min(from, ownTextStart(state, first.from))
  return !state.sliceDoc(start, from).trim() && !state.sliceDoc(to, last.to).trim()
}
