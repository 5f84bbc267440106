import type {ChangeSet, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, isListItem, quoteDepthOf} from "../../syntax"
import type {CommandTarget} from "../target"
import {listContentEnd, listItemAt, parentItem} from "./items"
import {itemNumber, ListChanges} from "./numbering"

type Items = [SyntaxNode, ...SyntaxNode[]]

/** Where the last line of an item ends. */
const endOf = ({doc}: EditorState, item: SyntaxNode) => doc.lineAt(listContentEnd(item)).to

/** The items of one list that a selection reaches. */
function selectedItems(state: EditorState): Items | undefined {
  const {from, to} = state.selection.main
  for (let first = listItemAt(state, from); first; first = parentItem(first)) {
    const items: Items = [first]
    for (let last: SyntaxNode | null = first; isListItem(last); last = adjacentSibling(last, 1)) {
      if (last !== first) items.push(last)
      if (endOf(state, last) >= to) return items
    }
  }
}

/** Gives items the numbers of the places that they go to. What they hold stays inside them. */
function renumbering(state: EditorState, places: Items, items: Items): ChangeSet {
  const line = state.doc.lineAt(places[0].from)
  const quoteDepth = quoteDepthOf(line.text.slice(0, places[0].from - line.from))
  const numbers = new ListChanges(state, true, quoteDepth)
  for (const [index, item] of items.entries()) {
    const number = itemNumber(state, places[index]!)
    if (number) numbers.setNumber(item, number.value)
  }
  return state.changes(numbers.changes)
}

/** Moves the selected items past the one above (direction -1) or below, with all that they hold. Numbers stay in order. */
export function moveItems({state, dispatch}: CommandTarget, direction: -1 | 1): boolean {
  const items = selectedItems(state)
  const other = items && adjacentSibling(direction < 0 ? items[0] : items.at(-1)!, direction)
  if (!items || !isListItem(other)) return false
  const [above, below]: [Items, Items] = direction < 0 ? [[other], items] : [items, [other]]
  const from = above[0].from
  const to = endOf(state, below.at(-1)!)
  const numbers = renumbering(state, [...above, ...below], [...below, ...above])
  const renumbered = numbers.apply(state.doc).sliceString(from, numbers.mapPos(to, 1))
  const upperEnd = numbers.mapPos(endOf(state, above.at(-1)!), 1) - from
  const lowerStart = numbers.mapPos(below[0].from, -1) - from
  const [upper, lower] = [renumbered.slice(0, upperEnd), renumbered.slice(lowerStart)]
  const between = renumbered.slice(upperEnd, lowerStart)
  const moved = direction < 0 ? -lowerStart : (lower + between).length
  const {anchor, head} = state.selection.main
  dispatch(
    state.update({
      changes: {from, to, insert: lower + between + upper},
      selection: {anchor: numbers.mapPos(anchor, 1) + moved, head: numbers.mapPos(head, 1) + moved},
      scrollIntoView: true,
      userEvent: "move.line",
    }),
  )
  return true
}
