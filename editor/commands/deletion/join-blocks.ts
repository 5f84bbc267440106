import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {blankRunAt} from "../../visual/structure"
import {lastContentChild, quotePrefix} from "../shared"
import {type CommandTarget, editableCaret} from "../target"
import {isListItem, nodeAt, outward, topNode} from "../tree"
import {type Direction, deleteText} from "./delete"
import {shrinkListGapAtCaret} from "./list-gap"

const isJoinable = (node: SyntaxNode) => /^(?:Paragraph|Task|ATXHeading\d)$/.test(node.name)

/** Where a block's text begins: after its heading mark or task box. */
function contentStart(state: EditorState, block: SyntaxNode) {
  const pattern =
    block.name === "Task" ? /^\[[ xX]\][ \t]*/ : block.name === "Paragraph" ? /^/ : /^#{1,6}[ \t]*/
  const {to} = state.doc.lineAt(block.from)
  return block.from + pattern.exec(state.sliceDoc(block.from, Math.min(to, block.to)))![0].length
}

const isMark = (node: SyntaxNode) => node.name === "QuoteMark" || node.name === "ListMark"

function neighbourOf(node: SyntaxNode, direction: Direction): SyntaxNode | null {
  const step = (from: SyntaxNode) => (direction < 0 ? from.prevSibling : from.nextSibling)
  let neighbour = step(node)
  while (neighbour && isMark(neighbour)) neighbour = step(neighbour)
  return neighbour
}

/** The text block that an item shows to its neighbour: its last one to the item below, its first to the one above. */
function edgeBlock(item: SyntaxNode, direction: Direction): SyntaxNode | null {
  if (direction < 0) return lastContentChild(item)
  let child = item.firstChild
  while (child && isMark(child)) child = child.nextSibling
  return child
}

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

    let neighbour = neighbourOf(block, direction)
    if (!neighbour && isListItem(block.parent)) {
      if (shrinkListGapAtCaret(target, block.parent, direction)) return true
      const item = neighbourOf(block.parent, direction)
      neighbour = isListItem(item) ? edgeBlock(item, direction) : null
    }
    const intoQuote = direction < 0 && neighbour?.name === "Blockquote"
    while (direction < 0 && neighbour?.name === "Blockquote") neighbour = lastContentChild(neighbour)
    if (!neighbour || !isJoinable(neighbour)) return false

    const [above, below] = direction < 0 ? [neighbour, block] : [block, neighbour]
    const from = above.to
    const to = contentStart(state, below)
    if (from >= to || (intoQuote && !isDirectlyBelow(state, above, to))) return false
    if (to - from > 2 && /^\n+$/.test(state.sliceDoc(from, to)))
      // More than one empty line: an empty paragraph shows between the blocks, and goes first.
      return deleteText(target, direction, direction < 0 ? {from: to - 2, to} : {from, to: from + 2})
    if (/^\[\^[^\]]+\]:/.test(state.sliceDoc(below.from, Math.min(below.to, below.from + 256)))) return false
    return deleteText(target, direction, {from, to})
  }

/** Whether the caret stands between a quote marker and text: Backspace then must leave the marker alone. */
export function isAfterQuoteMarker(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const marker = /(>)[ \t]?$/.exec(line.text.slice(0, caret - line.from))
  if (!marker || !line.text.slice(caret - line.from).trim()) return false
  const end = line.from + marker.index + 1
  const node = nodeAt(state, end, -1)
  return node.name === "QuoteMark" && node.to === end
}
