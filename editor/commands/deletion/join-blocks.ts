import type {ChangeSpec, EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  blankRunAt,
  codeContextAt,
  containerPrefixLength,
  isList,
  isListItem,
  lineContentStart,
  nodeAt,
  outward,
  quotePrefix,
  topNode,
} from "../../syntax"
import {contentColumn} from "../lists/indentation"
import {continuationPrefix, listContentEnd, listItemAt, textBehindBlanks} from "../lists/items"
import {ListChanges} from "../lists/numbering"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"
import {emptyParagraphBeside} from "./empty-paragraph"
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
  if (other.name === "HorizontalRule")
    return deleteText(target, direction, direction < 0 ? {from: other.from, to} : {from, to: other.to})
  const anchor = codeContextAt(state, other.from)?.to ?? other.to
  if (direction < 0 && other.name !== "FrontMatter")
    target.dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
  return true
}

const isContainer = (node: SyntaxNode) => node.name === "Blockquote" || isList(node) || isListItem(node)

/** The quotes, lists and items that begin on a block's first line, from the inside out. */
function containersFrom(state: EditorState, block: SyntaxNode): SyntaxNode[] {
  const {from} = state.doc.lineAt(block.from)
  const around = [...outward(block.parent)]
  const end = around.findIndex(node => !isContainer(node) || node.from < from)
  return around.slice(0, end)
}

/**
 * What happens to the rest when the text of a block goes to the end of the text above it: the block's further lines
 * follow it, what an item held besides moves with its indentation, and what would read as part of the text is set apart.
 */
function followText(state: EditorState, block: SyntaxNode, above: number): ChangeSpec[] {
  const {doc} = state
  const changes: ChangeSpec[] = []
  const prefix = continuationPrefix(state, above)
  const last = doc.lineAt(block.to)
  for (let number = doc.lineAt(block.from).number + 1; number <= last.number; number++) {
    const {from, text} = doc.line(number)
    const to = lineContentStart(state, from)?.to ?? from
    if (text.slice(0, to - from) !== prefix) changes.push({from, to, insert: prefix})
  }
  const containers = containersFrom(state, block)
  const next = [block, ...containers.slice(0, -1)].map(node => neighbourOf(node, 1)).find(Boolean)
  if (!next) return changes

  const item = containers.findLast(isListItem)
  const home = itemAround(state, above, block.from)
  const nextLine = doc.lineAt(next.from)
  if (!(home && isList(next)) && nextLine.number <= last.number + 2) {
    const around = quotePrefix(prefix).trimEnd()
    const blank = nextLine.text.startsWith(around) ? around : ""
    changes.push({from: last.to, to: nextLine.from, insert: `\n${blank}\n`})
  }
  if (!item || next.from >= item.to) return changes
  changes.push(...shiftRest(state, item, nextLine.number, home))
  // Out of the list, the rest of the item would take in the items after it.
  const end = doc.lineAt(listContentEnd(item))
  const following = neighbourOf(item, 1)
  if (!home && following && doc.lineAt(following.from).number === end.number + 1)
    changes.push({from: end.to, insert: `\n${quotePrefix(prefix).trimEnd()}`})
  return changes
}

/** The innermost item around a position that a later one can belong to: none in a quote that ends before that. */
function itemAround(state: EditorState, position: number, later: number): SyntaxNode | undefined {
  let item: SyntaxNode | undefined
  for (const node of outward(nodeAt(state, position, -1)))
    if (isListItem(node)) item ??= node
    else if (node.name === "Blockquote" && node.to < later) item = undefined
  return item
}

/** Moves the lines of an item, from one on, into another item, or out of all. */
function shiftRest(
  state: EditorState,
  item: SyntaxNode,
  first: number,
  home: SyntaxNode | undefined,
): ChangeSpec[] {
  const quoteDepth = quotePrefix(state.doc.lineAt(item.from).text).split(">").length - 1
  const rest = new ListChanges(state, true, quoteDepth)
  const columns = (home ? contentColumn(state, home, quoteDepth) : 0) - contentColumn(state, item, quoteDepth)
  const last = state.doc.lineAt(listContentEnd(item)).number
  for (let line = first; line <= last; line++) rest.shiftLine(line, columns)
  return rest.changes
}

/** Whether a line begins a list item and has no text of its own. */
const isEmptyItemLine = ({text}: Line) =>
  containerPrefixLength(text) === text.length && /(?:[-+*]|\d[.)])[ \t]+(?:\[[ xX]\][ \t]*)?$/.test(text)

/** The block whose start or end the caret stands at; for Delete also the marker or the box of an empty item. */
function blockAtCaret(state: EditorState, caret: number, direction: Direction): SyntaxNode | undefined {
  const textStart = direction < 0 ? textBehindBlanks(state, caret) : undefined
  const inner = nodeAt(state, textStart ?? caret, direction < 0 ? 1 : -1)
  const block = [...outward(inner)].find(isJoinable)
  const line = state.doc.lineAt(caret)
  if (direction > 0 && caret === line.to && isEmptyItemLine(line)) {
    const item = listItemAt(state, caret)
    return item?.getChild("Task") ?? item?.getChild("ListMark") ?? undefined
  }
  const edge = block && (direction < 0 ? contentStart(state, block) : block.to)
  return edge === (textStart ?? caret) ? block : undefined
}

/** Backspace at the start of a block joins it with the one above, Delete at its end with the one below. */
export const joinBlocksCommand =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const {state} = target
    const block = blockAtCaret(state, caret, direction)
    if (!block) return false
    // Behind its mark, a heading is left to the keys that edit the mark.
    if (direction < 0 && block.name.startsWith("ATX") && caret > block.from) return false

    const item = isListItem(block.parent) ? block.parent : undefined
    const inItem = neighbourOf(block, direction)
    if (!inItem && item && shrinkListGapAtCaret(target, item, direction)) return true
    const gap = emptyParagraphBeside(state, state.doc.lineAt(caret), direction)
    if (gap) return deleteText(target, direction, gap)
    const sibling = inItem ?? (direction > 0 ? blockBelow(block) : item && neighbourOf(item, -1))
    // Below the last text there is nothing that shows.
    if (!sibling) return direction > 0
    const lineBelow = state.doc.lineAt(sibling.from)
    if (direction > 0 && lineBelow.from <= caret) return true
    if (direction > 0 && isEmptyItemLine(lineBelow))
      return deleteText(target, 1, {from: lineBelow.from - 1, to: lineBelow.to, caret})
    // Text of an item goes to the end of the item above only if no nested list is there.
    const neighbour =
      direction < 0 && isListItem(sibling) ? edgeBlock(sibling, -1) : innermostEdge(sibling, direction)
    if (!neighbour) return false
    if (!isJoinable(neighbour))
      return (direction > 0 || !isListItem(sibling)) && approachBlock(target, block, neighbour, direction)

    const [above, below] = direction < 0 ? [neighbour, block] : [block, neighbour]
    const from = direction < 0 ? above.to : caret
    const to = direction < 0 ? caret : contentStart(state, below)
    const intoQuote = direction < 0 && sibling.name === "Blockquote"
    if (from >= to || (intoQuote && !isDirectlyBelow(state, above, to))) return false
    if (/^\[\^[^\]]+\]:/.test(state.sliceDoc(below.from, Math.min(below.to, below.from + 256)))) return false
    return deleteText(target, direction, {from, to, further: followText(state, below, from)})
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
