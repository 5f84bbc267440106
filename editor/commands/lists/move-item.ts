import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, isListItem, type TextRange} from "../../syntax"
import type {CommandTarget} from "../target"
import {listContentEnd, listItemAt, parentItem} from "./items"
import {itemNumber} from "./numbering"

/** The items of one list that a selection reaches. */
function selectedItems(state: EditorState): [first: SyntaxNode, last: SyntaxNode] | undefined {
  const {from, to} = state.selection.main
  for (let first = listItemAt(state, from); first; first = parentItem(first)) {
    if (listContentEnd(first) >= to) return [first, first]
    for (let last = adjacentSibling(first, 1); isListItem(last); last = adjacentSibling(last, 1))
      if (listContentEnd(last) >= to) return [first, last]
  }
}

/** Moves the selected items past the one above (direction -1) or below, with all that they hold. Numbers stay in order. */
export function moveItems({state, dispatch}: CommandTarget, direction: -1 | 1): boolean {
  const items = selectedItems(state)
  const other = items && adjacentSibling(items[direction < 0 ? 0 : 1], direction)
  if (!items || !isListItem(other)) return false
  const [first, last] = direction < 0 ? [other, items[1]] : [items[0], other]
  const [upper, lower]: [TextRange, TextRange] =
    direction < 0
      ? [
          {from: other.from, to: listContentEnd(other)},
          {from: items[0].from, to: listContentEnd(items[1])},
        ]
      : [
          {from: items[0].from, to: listContentEnd(items[1])},
          {from: other.from, to: listContentEnd(other)},
        ]
  const text = (range: TextRange) => state.sliceDoc(range.from, range.to)
  const between = state.sliceDoc(upper.to, lower.from)
  let swapped = text(lower) + between + text(upper)
  // Each place keeps its number.
  const [upperNumber, lowerNumber] = [
    itemNumber(state, first),
    itemNumber(state, nodeFrom(first, lower.from) ?? last),
  ]
  if (upperNumber && lowerNumber && items[0] === items[1]) {
    const start = text(lower).length + between.length
    swapped =
      upperNumber.digits +
      swapped.slice(lowerNumber.digits.length, start) +
      lowerNumber.digits +
      swapped.slice(start + upperNumber.digits.length)
  }
  const moved = direction < 0 ? upper.from - lower.from : lower.to - upper.to
  const {anchor, head} = state.selection.main
  dispatch(
    state.update({
      changes: {from: upper.from, to: lower.to, insert: swapped},
      selection: {anchor: anchor + moved, head: head + moved},
      scrollIntoView: true,
      userEvent: "move.line",
    }),
  )
  return true
}

/** The item after another one in its list that begins at a position. */
function nodeFrom(item: SyntaxNode, position: number): SyntaxNode | undefined {
  for (let next = adjacentSibling(item, 1); next; next = adjacentSibling(next, 1))
    if (next.from === position) return next
}
