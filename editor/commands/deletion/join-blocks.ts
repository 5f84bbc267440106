import type {ChangeSpec, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {blankRunAt, codeContextAt, isListItem, nodeAt, outward, quotePrefix, topNode} from "../../syntax"
import {continuationPrefix} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"
import {shrinkListGapAtCaret} from "./list-gap"
import {blockBelow, contentStart, edgeBlock, innermostEdge, isJoinable, neighbourOf} from "./neighbours"

/** Whether only empty lines, none of which shows, lie between a quote's last text and the text after it. */
function isDirectlyBelow(state: EditorState, above: SyntaxNode, textStart: number) {
  const first = state.doc.lineAt(above.to)
  const last = state.doc.lineAt(textStart)
  if (above.from === above.to || above.to !== first.to) return false
  if (last.text.slice(0, textStart - last.from) !== quotePrefix(last.text)) return false
  for (let number = first.number + 1; number < last.number; number++) {
    const {text} = state.doc.line(number)
    if (quotePrefix(text) !== text || blankRunAt(state, topNode(state), number)?.keep) return false
  }
  return true
}

/** More than one empty line lies between two blocks: an empty paragraph shows there. */
const hasEmptyParagraph = (state: EditorState, from: number, to: number) =>
  to - from > 2 && /^\n+$/.test(state.sliceDoc(from, to))

/** Takes away the empty paragraph next to the caret. */
const deleteEmptyParagraph = (target: CommandTarget, direction: Direction, from: number, to: number) =>
  deleteText(target, direction, direction < 0 ? {from: to - 2, to} : {from, to: from + 2})

/**
 * At code, tables and the like, which can't take text: a rule is deleted, the caret moves into what stands above,
 * and what stands below stays as it is.
 */
function approachBlock(
  target: CommandTarget,
  block: SyntaxNode,
  other: SyntaxNode,
  direction: Direction,
): true {
  const {state} = target
  const [from, to] = direction < 0 ? [other.to, block.from] : [block.to, other.from]
  if (hasEmptyParagraph(state, from, to)) return deleteEmptyParagraph(target, direction, from, to)
  if (other.name === "HorizontalRule")
    return deleteText(target, direction, direction < 0 ? {from: other.from, to} : {from, to: other.to})
  const anchor = codeContextAt(state, other.from)?.to ?? other.to
  if (direction < 0 && other.name !== "FrontMatter")
    target.dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
  return true
}

/**
 * When the first block of a quote or list is joined to the text above it: the block's further lines lose their
 * quote markers, and what follows in the container is set apart.
 */
function releaseBlock(
  state: EditorState,
  block: SyntaxNode,
  container: SyntaxNode,
  prefix: string,
): ChangeSpec[] {
  const changes: ChangeSpec[] = []
  const last = state.doc.lineAt(block.to).number
  for (let number = state.doc.lineAt(block.from).number + 1; number <= last; number++) {
    const {from, text} = state.doc.line(number)
    const markers = quotePrefix(text)
    if (markers) changes.push({from, to: from + markers.length, insert: prefix})
  }
  let next: SyntaxNode | null = null
  for (const node of outward(block)) {
    if (next || (node.from === container.from && node.type === container.type)) break
    next = neighbourOf(node, 1)
  }
  if (next)
    changes.push({from: block.to, to: state.doc.lineAt(next.from).from, insert: `\n${prefix.trimEnd()}\n`})
  return changes
}

/** Backspace at the start of a block joins it with the one above, Delete at its end with the one below. */
export const joinBlocksCommand =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const {state} = target
    const block = [...outward(nodeAt(state, caret, direction < 0 ? 1 : -1))].find(isJoinable)
    if (!block || caret !== (direction < 0 ? contentStart(state, block) : block.to)) return false
    // Behind its mark, a heading is left to the keys that edit the mark.
    if (direction < 0 && block.name.startsWith("ATX") && caret > block.from) return false

    const item = isListItem(block.parent) ? block.parent : undefined
    const inItem = neighbourOf(block, direction)
    if (!inItem && item && shrinkListGapAtCaret(target, item, direction)) return true
    const sibling = inItem ?? (direction > 0 ? blockBelow(block) : item && neighbourOf(item, -1))
    // Text of an item goes to the end of the item above only if no nested list is there.
    const neighbour = isListItem(sibling) ? edgeBlock(sibling, direction) : innermostEdge(sibling, direction)
    if (!sibling || !neighbour) return false
    if (!isJoinable(neighbour))
      return !isListItem(sibling) && approachBlock(target, block, neighbour, direction)

    const [above, below] = direction < 0 ? [neighbour, block] : [block, neighbour]
    const from = above.to
    const to = contentStart(state, below)
    const intoQuote = direction < 0 && sibling.name === "Blockquote"
    if (from >= to || (intoQuote && !isDirectlyBelow(state, above, to))) return false
    if (hasEmptyParagraph(state, from, to)) return deleteEmptyParagraph(target, direction, from, to)
    if (/^\[\^[^\]]+\]:/.test(state.sliceDoc(below.from, Math.min(below.to, below.from + 256)))) return false
    const further =
      direction > 0 && sibling !== neighbour && !isListItem(sibling)
        ? releaseBlock(state, below, sibling, continuationPrefix(state, from))
        : []
    return deleteText(target, direction, {from, to, further})
  }

/** Whether the caret stands between a quote marker and text: Backspace then must leave the marker alone. */
export function isAfterQuoteMarker(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const marker = />[ \t]?$/.exec(line.text.slice(0, caret - line.from))
  if (!marker || !line.text.slice(caret - line.from).trim()) return false
  const end = line.from + marker.index + 1
  const node = nodeAt(state, end, -1)
  return node.name === "QuoteMark" && node.to === end
}
