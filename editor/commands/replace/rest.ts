// What becomes of the blocks behind text that has moved up to other text.
import type {ChangeSpec, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isList, isListItem, nodeAt, outward, quoteDepthOf, quotePrefix} from "../../syntax"
import {blockBelow, edgeBlock, neighbourOf} from "../deletion/neighbours"
import {contentColumn, markerColumn} from "../lists/indentation"
import {continuationPrefix, listContentEnd, markerGroupOf} from "../lists/items"
import {itemNumber, ListChanges} from "../lists/numbering"
import type {Leaf} from "./leaves"

const isContainer = (node: SyntaxNode) => node.name === "Blockquote" || isList(node) || isListItem(node)

/** The quotes, lists and items from a node outward that begin at a position or behind it. */
export function containersFrom(parent: SyntaxNode | null, position: number): SyntaxNode[] {
  const around = [...outward(parent)].filter(({name}) => !/Mark(?:er)?$/.test(name))
  const end = around.findIndex(node => !isContainer(node) || node.from < position)
  return around.slice(0, end)
}

/** The innermost item around a position that a later one can belong to: none in a quote that ends before that. */
function itemAround(state: EditorState, position: number, later: number): SyntaxNode | undefined {
  let item: SyntaxNode | undefined
  for (const node of outward(nodeAt(state, position, -1)))
    if (isListItem(node)) item ??= node
    else if (node.name === "Blockquote" && node.to < later) item = undefined
  return item
}

/**
 * The number that a later item needs right below text, where only a list that begins as it did is one; below text of the
 * item that it lies in, one that begins with 1.
 */
function countFromStart(state: EditorState, rest: ListChanges, item: SyntaxNode, home: SyntaxNode) {
  const number = itemNumber(state, item)
  const start = itemNumber(state, item.parent!.getChild("ListItem")!)
  if (!number || !start) return
  const first = item.from < home.to ? 1 : start.value
  rest.setNumber(item, first, number)
  rest.renumberAfter(item, number.value, first - number.value)
}

/** Items that followed one which takes the place of the item around them take theirs behind it. */
function moveSiblingsOut(
  state: EditorState,
  rest: ListChanges,
  item: SyntaxNode,
  home: SyntaxNode,
  quoteDepth: number,
) {
  const {doc} = state
  const siblings = item.parent!.getChildren("ListItem").filter(({from}) => from > item.from)
  const number = itemNumber(state, home)
  for (const [index, sibling] of siblings.entries()) {
    const columns = markerColumn(state, home, quoteDepth) - markerColumn(state, sibling, quoteDepth)
    const last = doc.lineAt(listContentEnd(sibling)).number
    for (let line = doc.lineAt(sibling.from).number; line <= last; line++) rest.shiftLine(line, columns)
    const marker = number
      ? `${number.value + 1 + index}${number.delimiter}`
      : markerGroupOf(state, home)!.marker
    rest.setMarker(sibling, marker)
  }
  if (number) rest.renumberAfter(home, number.value, siblings.length)
}

/** The paragraph below the quotes and lists that a block is the last in: text right above would go on in it. */
function paragraphBelow({node}: Leaf): SyntaxNode | undefined {
  const below = node && blockBelow(node)
  return below?.name === "Paragraph" ? below : undefined
}

/** The first block or item behind one that goes, as long as it lies in the same quotes and items or right behind them. */
function blockBehind(block: Leaf, containers: SyntaxNode[]): SyntaxNode | undefined {
  const [inner] = containers
  const inside = block.node ? neighbourOf(block.node, 1) : isListItem(inner) && edgeBlock(inner, 1)
  // The next item of a list that goes on above stays where it is.
  const ended = isListItem(containers.at(-1)) ? containers.slice(0, -1) : containers
  const next = inside || ended.map(node => neighbourOf(node, 1)).find(Boolean) || paragraphBelow(block)
  // An empty line can be the last of an item whose blocks stand above.
  return next && next.from >= block.end ? next : undefined
}

/**
 * The changes behind a block whose text goes to a position above, into a block there or in its place. What its item
 * held besides moves along with its indentation, and what would read as part of the text is set apart.
 * @param replaces whether nothing is left of the text above
 */
export function settleRest(state: EditorState, block: Leaf, above: number, replaces = false): ChangeSpec[] {
  const {doc} = state
  const containers = containersFrom(block.parent, above)
  const next = blockBehind(block, containers)
  if (!next) return []

  const changes: ChangeSpec[] = []
  const last = doc.lineAt(block.end)
  const prefix = quotePrefix(continuationPrefix(state, above))
  const blank = prefix.trimEnd()
  const quoteDepth = quoteDepthOf(quotePrefix(doc.lineAt(block.start).text))
  const home = quoteDepthOf(prefix) >= quoteDepth ? itemAround(state, above, block.start) : undefined
  const nextLine = doc.lineAt(next.from)
  if (!(home && (isList(next) || isListItem(next))) && nextLine.number <= last.number + 2) {
    const gap = nextLine.text.startsWith(blank) ? blank : ""
    changes.push({from: last.to, to: nextLine.from, insert: `\n${gap}\n`})
  }
  const rest = new ListChanges(state, true, quoteDepth)
  const item = containers.findLast(isListItem)
  if (replaces && home && item?.parent?.parent?.from === home.from)
    moveSiblingsOut(state, rest, item, home, quoteDepth)
  else if (home && isListItem(next)) countFromStart(state, rest, next, home)
  if (!item || next.from >= item.to) return [...changes, ...rest.changes]
  // What the items held besides moves into the other one, or out of all: each line as far as the item that it was in.
  const column = home ? contentColumn(state, home, quoteDepth) : 0
  const items = containers.filter(isListItem).map(one => ({
    one,
    last: doc.lineAt(listContentEnd(one)).number,
    columns: column - contentColumn(state, one, quoteDepth),
  }))
  const end = doc.lineAt(listContentEnd(item))
  for (let number = nextLine.number; number <= end.number; number++)
    rest.shiftLine(number, items.find(({last}) => last >= number)!.columns)
  changes.push(...rest.changes)
  // The rest of an item would take in items after it, but for those that go on in the same list.
  for (const {one, last} of items) {
    const following = neighbourOf(one, 1)
    const isText = (!home && one === item) || (following && itemNumber(state, following))
    if (last >= nextLine.number && isText && following && doc.lineAt(following.from).number === last + 1)
      changes.push({from: doc.line(last).to, insert: `\n${blank}`})
  }
  return changes
}
