import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  blankRunAt,
  codeContextAt,
  isBlankQuoteLine,
  isFootnoteText,
  isListItem,
  lineTextStart,
  nodeAt,
  outward,
  quotePrefix,
} from "../../syntax"
import {isEmptyItemLine, listItemAt, textBehindBlanks} from "../lists/items"
import {replacing} from "../replace/selection"
import {type CommandTarget, editableCaret, moveCaret} from "../target"
import {type Direction, deleteText, deletionEvent} from "./delete"
import {emptyParagraphBeside} from "./lines"
import {shrinkListGapAtCaret} from "./lists"
import {
  alertHeadIn,
  blockBelow,
  contentStart,
  edgeBlock,
  innermostEdge,
  isJoinable,
  neighbourOf,
} from "./neighbours"

/** Whether only empty lines, none of which shows, lie between a quote's last text and the text after it. */
function isDirectlyBelow(state: EditorState, above: SyntaxNode, textStart: number) {
  const first = state.doc.lineAt(above.to)
  const last = state.doc.lineAt(textStart)
  if (above.from === above.to || above.to !== first.to) return false
  if (last.text.slice(0, textStart - last.from) !== quotePrefix(last.text)) return false
  for (let number = first.number + 1; number < last.number; number++) {
    const {text} = state.doc.line(number)
    if (quotePrefix(text) !== text || blankRunAt(state, number)?.keep) return false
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
  // An item without text ends with its marker, in front of the caret.
  const [from, to] = direction < 0 ? [other.to, block.from] : [state.selection.main.head, other.from]
  if (other.name === "HorizontalRule")
    return deleteText(target, direction, direction < 0 ? {from: other.from, to} : {from, to: other.to})
  const anchor = codeContextAt(state, other.from)?.to ?? other.to
  if (direction < 0 && other.name !== "FrontMatter") moveCaret(target, anchor)
  return true
}

/** Where a line's text begins, for a caret in front of the blanks there: what a deleted first word leaves. */
function textBehind(state: EditorState, caret: number): number | undefined {
  const {from, to} = state.doc.lineAt(caret)
  const blanks = /^[ \t]+(?=\S)/.exec(state.sliceDoc(caret, to))
  return blanks && isBlankQuoteLine(state.sliceDoc(from, caret)) ? caret + blanks[0].length : undefined
}

/** The block whose start or end the caret stands at; for Delete also the marker or the box of an empty item. */
function blockAtCaret(state: EditorState, caret: number, direction: Direction): SyntaxNode | undefined {
  const textStart = direction < 0 ? (textBehindBlanks(state, caret) ?? textBehind(state, caret)) : undefined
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
    // Text beside the head of an alert would make a plain quote of that.
    const head = alertHeadIn(state, above)
    if ((head && state.doc.lineAt(head.from).to >= above.to) || alertHeadIn(state, below)) return true
    const from = direction < 0 ? above.to : caret
    const textStart = contentStart(state, below)
    const to =
      direction < 0 ? caret : below.name === "Paragraph" ? lineTextStart(state, textStart) : textStart
    const intoQuote = direction < 0 && sibling.name === "Blockquote"
    if (from >= to || (intoQuote && !isDirectlyBelow(state, above, to))) return false
    if (isFootnoteText(state, below)) return false
    target.dispatch(state.update(replacing(state, {from, to}), {userEvent: deletionEvent(direction)}))
    return true
  }
