import type {SyntaxNode} from "@lezer/common"
import {listGapBetween, quotePrefix} from "../../syntax"
import {adjacentListItem, listContentEnd, parentItem} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"
import {type Direction, deleteText} from "./delete"

/** Takes one empty line out of the gap that makes two items look like two lists. */
function joinListsAcrossGap(
  target: CommandTarget,
  above: SyntaxNode,
  below: SyntaxNode,
  direction: Direction,
): boolean {
  const {state} = target
  const gap = listGapBetween(state, above, below)
  const caret = state.selection.main.head
  if (!gap) return false
  const {doc} = state
  const first = doc.line(direction < 0 ? gap.last - 1 : gap.first)
  const second = doc.line(first.number + 1)
  if ([first, second].every(({text}) => quotePrefix(text) === text)) {
    // Both lines go with one line break each: the break that leads to the caret's side of the gap stays.
    const from = doc.line(first.number - 1).to
    const to = second.to
    return deleteText(target, direction, {
      from,
      to,
      caret: caret > from ? caret - (to - from) : caret,
      alone: true,
    })
  }
  // The lines hold stray blanks: nothing is deleted unseen, the caret goes to the empty line that shows.
  const lastKept = gap.first + 1 + 2 * Math.floor((gap.last - gap.first - 2) / 2)
  const line = doc.line(direction < 0 ? lastKept : gap.first + 1)
  const anchor = direction < 0 ? line.to : line.from + quotePrefix(line.text).length
  target.dispatch(state.update({selection: {anchor}, scrollIntoView: true, userEvent: "select"}))
  return true
}

/** Shrinks the gap between the item at the caret and the one that the key would join it with. */
export function shrinkListGapAtCaret(target: CommandTarget, item: SyntaxNode, direction: Direction): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  if (direction < 0) {
    const above = adjacentListItem(item, -1, true)
    return above !== undefined && joinListsAcrossGap(target, above, item, -1)
  }
  let last: SyntaxNode | undefined = item
  for (; last && listContentEnd(last) === caret; last = parentItem(last)) {
    const below = adjacentListItem(last, 1, true)
    if (below) return joinListsAcrossGap(target, last, below, 1)
  }
  return false
}
