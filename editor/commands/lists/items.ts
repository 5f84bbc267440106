// The geometry of lists: what a line's marker is, which items are neighbours, where an item's text ends.
import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  adjacentSibling,
  containerPrefixLength,
  isList,
  isListItem,
  lastContentChild,
  listContinuationIndent,
  listContinuationLine,
  listGapBetween,
  listParagraphEnd,
  nodeAt,
  outward,
  ownTextStart,
  quoteAround,
  quotedListContinuationLine,
  quotePrefix,
  readItemLine,
  readMarkerGroup,
} from "../../syntax"

/** Line breaks between two items that look like two lists. */
const shortestGap = 4

/** The marker group of a list item, or nothing when its marker stands alone. */
export const markerGroupOf = (state: EditorState, item: SyntaxNode) => {
  const {to} = state.doc.lineAt(item.from)
  return readMarkerGroup(state.sliceDoc(item.from, Math.min(to, item.from + 64)))
}

/**
 * Where an item's text begins, for a caret among the blanks in front of it: there the blanks behind the caret are text
 * as well.
 */
export function textBehindBlanks(state: EditorState, caret: number): number | undefined {
  const {from, to, text} = state.doc.lineAt(caret)
  const item = readItemLine(text)
  if (!item || caret <= from + item.lead.length + item.marker.length) return
  const start = from + item.contentStart
  return caret < start && start < to && /[ \t]/.test(text.charAt(caret - from - 1)) ? start : undefined
}

/** Whether a line begins a list item and has no text of its own. */
export const isEmptyItemLine = ({text}: Line) =>
  containerPrefixLength(text) === text.length && /(?:[-+*]|\d[.)])[ \t]+(?:\[[ xX]\][ \t]*)?$/.test(text)

/** The innermost list item around a position. */
export function listItemAt(
  state: EditorState,
  position: number,
  side: -1 | 0 | 1 = -1,
): SyntaxNode | undefined {
  for (const node of outward(nodeAt(state, position, side))) if (isListItem(node)) return node
}

/** The item that holds an item's list. */
export const parentItem = (item: SyntaxNode): SyntaxNode | undefined => {
  const holder = item.parent?.parent
  return isListItem(holder) ? holder : undefined
}

/** Where the last paragraph or block of a list item or list ends. */
export function listContentEnd(node: SyntaxNode): number {
  let last = node
  while (isListItem(last) || isList(last)) {
    const child = lastContentChild(last)
    if (!child) break
    last = child
  }
  return last.to
}

/** The last item of the list that ends an item. */
export function lastNestedItem(item: SyntaxNode): SyntaxNode | undefined {
  const list = lastContentChild(item)
  const last = isList(list) ? lastContentChild(list) : null
  return isListItem(last) ? last : undefined
}

/**
 * The item before (direction below 0) or after an item.
 * @param crossLists also look into a list that borders on the item's own
 */
export function adjacentListItem(
  item: SyntaxNode,
  direction: number,
  crossLists = false,
): SyntaxNode | undefined {
  const sibling = adjacentSibling(item, direction)
  if (isListItem(sibling)) return sibling
  const list = crossLists && item.parent ? adjacentSibling(item.parent, direction) : null
  if (!isList(list)) return
  const edge = direction < 0 ? lastContentChild(list) : list.firstChild
  return isListItem(edge) ? edge : undefined
}

/** Whether blank lines make two neighbouring items look like two lists. Only the visual mode shows such gaps. */
export function isSplitByGap(state: EditorState, visual: boolean, above: SyntaxNode, below: SyntaxNode) {
  // Asked for every item of a list: most follow each other directly.
  if (!visual || below.from - above.to === 1) return false
  return (
    below.from - listContentEnd(above) >= shortestGap && listGapBetween(state, above, below) !== undefined
  )
}

/** What further lines of the block at a position begin with: quote markers, and blanks as wide as an item's marker. */
export function continuationPrefix(state: EditorState, position: number): string {
  const line = state.doc.lineAt(position)
  const item = continuationLineItem(state, line.number)
  if (item) return listContinuationIndent(state, item) ?? line.text
  // An item without text ends with its marker, in front of the blanks.
  const before = line.text.slice(0, position - line.from)
  const end = before.trim() ? line.from + before.trimEnd().length : position
  for (const node of outward(nodeAt(state, end, -1))) {
    if (node.name === "Blockquote") return quoteAround(line.text)
    const indent = isListItem(node) ? listContinuationIndent(state, node) : undefined
    if (indent !== undefined) return indent
  }
  return quotePrefix(line.text)
}

/** Where the text of a further line of a block begins. In an item, what it is indented by besides is text. */
export function furtherLineStart(state: EditorState, container: SyntaxNode | null | undefined, line: Line) {
  const indent = isListItem(container) ? listContinuationIndent(state, container) : undefined
  return indent !== undefined && line.text.startsWith(indent)
    ? line.from + indent.length
    : ownTextStart(state, line.from)
}

/** The item that a blank line continues. */
export const continuationLineItem = (state: EditorState, line: number) =>
  quotedListContinuationLine(state, line) ?? listContinuationLine(state, line)

/**
 * The item that a line continues whose whole text is the item's indentation, after an empty line:
 * what Backspace makes of an empty item.
 */
export function bareQuotedContinuationLine(state: EditorState, line: number): SyntaxNode | undefined {
  const item = quotedListContinuationLine(state, line)
  return item && state.doc.line(line).text === listContinuationIndent(state, item) ? item : undefined
}

/** The item after which a new one continues the numbering: the last of a list nested above the item's last text. */
function referenceListItem(state: EditorState, item: SyntaxNode): SyntaxNode {
  let child = lastContentChild(item)
  while (child && /^(?:Paragraph|Task|QuoteMark)$/.test(child.name)) child = child.prevSibling
  if (!isList(child)) return item
  return listItemAt(state, Math.max(child.from, listContentEnd(child) - 1), 0) ?? item
}

export interface ContinuationTarget {
  /** The item to whose later paragraph the position belongs. */
  owner: SyntaxNode
  /** The item that a new one follows. */
  reference: SyntaxNode
  beforeNestedList: boolean
}

/** What a new item would follow at the end of a later paragraph of an item. */
export function listContinuationTarget(state: EditorState, position: number): ContinuationTarget | undefined {
  const end = listParagraphEnd(state, position)
  if (!end) return
  const {owner, paragraph} = end
  if (paragraph.to === listContentEnd(owner))
    return {owner, reference: referenceListItem(state, owner), beforeNestedList: false}
  if (isList(adjacentSibling(paragraph, 1))) return {owner, reference: owner, beforeNestedList: true}
}
