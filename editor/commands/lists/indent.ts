import {isolateHistory} from "@codemirror/commands"
import {getIndentUnit, indentString} from "@codemirror/language"
import {
  type ChangeSpec,
  countColumn,
  EditorSelection,
  type EditorState,
  type SelectionRange,
  type StateCommand,
} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  adjacentSibling,
  isBlankQuoteLine,
  isList,
  isListItem,
  isLocked,
  lastContentChild,
  type MarkerGroup,
  quoteDepthOf,
  quotePrefix,
  readItemLine,
} from "../../syntax"
import type {CommandTarget} from "../target"
import {exitListItem} from "./exit"
import {contentColumn, markerColumn} from "./indentation"
import {
  adjacentListItem,
  isSplitByGap,
  lastNestedItem,
  listContentEnd,
  listItemAt,
  markerGroupOf,
  parentItem,
} from "./items"
import {itemNumber, ListChanges, nextNumberIn} from "./numbering"

interface SelectedItems {
  items: [SyntaxNode, ...SyntaxNode[]]
  marker: MarkerGroup
  /** Where the first item's text begins. */
  contentStart: number
  /** The text before the first item on its line: quote markers and indentation. */
  container: string
  /** The item above the first one, in what looks like the same list. */
  previous: SyntaxNode | undefined
}

/** Where to look for the item that a selection begins in: an item's own indentation still belongs to it. */
function anchorOf(state: EditorState, {empty, from}: SelectionRange) {
  const line = state.doc.lineAt(from)
  const item = empty ? readItemLine(line.text) : undefined
  return item ? line.from + item.lead.length + item.marker.length : from
}

/** The items that the selection touches, all in one list; "apart" when they look like several lists. */
function selectedItems(
  state: EditorState,
  direction: number,
  visual: boolean,
): SelectedItems | "apart" | undefined {
  const {main} = state.selection
  // Behind an item's last character only the list around it goes on.
  const isBehindText = main.empty || main.from === state.doc.lineAt(main.from).to
  const first = listItemAt(state, anchorOf(state, main), isBehindText ? -1 : 1)
  if (!first?.parent || main.to > first.parent.to) return
  const items: SelectedItems["items"] = [first]
  for (let next = adjacentSibling(first, 1); next && next.from < main.to; next = adjacentSibling(next, 1)) {
    if (!isListItem(next)) continue
    if (isSplitByGap(state, visual, items.at(-1)!, next)) return "apart"
    items.push(next)
  }
  const marker = markerGroupOf(state, first)
  if (!marker) return
  const above = adjacentListItem(first, -1, direction > 0)
  return {
    items,
    marker,
    contentStart: first.from + marker.length,
    container: state.sliceDoc(state.doc.lineAt(first.from).from, first.from),
    previous: above && !isSplitByGap(state, visual, above, first) ? above : undefined,
  }
}

/** Moves the selected items one level in (Tab) or out (Shift-Tab). */
export const indentListItems =
  (direction: 1 | -1, visual = true): StateCommand =>
  target => {
    const {state} = target
    const {main} = state.selection
    if (isLocked(target.state)) return false
    const line = state.doc.lineAt(main.from)
    if (visual && main.empty && !line.text.slice(quotePrefix(line.text).length).trim()) return false
    const selected = selectedItems(state, direction, visual)
    if (!selected || selected === "apart") return selected === "apart"

    const {items, contentStart, previous} = selected
    const ownLine = state.doc.lineAt(items[0].from)
    const atEnd = visual && main.empty && main.head === ownLine.to
    if (direction > 0) {
      if (previous) return moveItems(target, selected, previous, direction, visual)
      // A first item has nowhere to go; a tab in front of its text would only break the list.
      const beforeText = main.empty && main.head === contentStart && contentStart < ownLine.to
      const beforeNestedList = atEnd && contentStart === ownLine.to && isList(lastContentChild(items[0]))
      return items.length > 1 || beforeText || beforeNestedList
    }
    if (atEnd && contentStart === ownLine.to && /[ \t]\t$/.test(ownLine.text)) {
      target.dispatch(
        state.update({changes: {from: ownLine.to - 1, to: ownLine.to}, userEvent: "delete.dedent"}),
      )
      return true
    }
    const parent = parentItem(items[0])
    if (parent) return moveItems(target, selected, parent, direction, visual)
    const isEmpty = !state.sliceDoc(contentStart, ownLine.to).trim()
    return atEnd && isEmpty ? exitListItem(target, true) : removeMarkers(target, selected, visual)
  }

/** Makes paragraphs of top-level items, with empty lines around them. */
function removeMarkers(
  target: CommandTarget,
  {items, container, contentStart}: SelectedItems,
  visual: boolean,
): true {
  const {state} = target
  const {doc} = state
  const separator = `\n${container}`
  const isText = (line: number) => line >= 1 && line <= doc.lines && !isBlankQuoteLine(doc.line(line).text)
  const markers: ChangeSpec[] = []
  const quoteDepth = quoteDepthOf(container)
  const rest = new ListChanges(state, visual, quoteDepth)
  for (const item of items) {
    const to = item.from + (markerGroupOf(state, item)?.length ?? 0)
    const follows = isText(doc.lineAt(item.from).number - 1)
    markers.push({from: item.from, to, insert: follows ? separator : ""})
    // What made the item's further lines part of it goes too, or code would begin with it.
    const last = doc.lineAt(listContentEnd(item)).number
    for (let line = doc.lineAt(item.from).number + 1; line <= last; line++)
      rest.shiftLine(line, -contentColumn(state, item, quoteDepth))
  }
  const end = doc.lineAt(listContentEnd(items.at(-1)!))
  if (isText(end.number + 1)) markers.push({from: end.to, insert: separator})

  const changeSet = state.changes([...markers, ...rest.changes])
  const {anchor, head} = state.selection.main
  const withText = (position: number) => changeSet.mapPos(Math.max(position, contentStart), -1)
  target.dispatch(
    state.update({
      changes: changeSet,
      selection:
        items.length > 1
          ? state.selection.map(changeSet)
          : EditorSelection.single(withText(anchor), withText(head)),
      scrollIntoView: true,
      annotations: isolateHistory.of("after"),
      userEvent: "input.indent",
    }),
  )
  return true
}

const listsIn = (item: SyntaxNode) => item.getChildren("BulletList").concat(item.getChildren("OrderedList"))

/**
 * The column of items that move into another one: that of the items already there, or of their own ones, which become
 * their neighbours. Without either they stand as far from the text around them as before.
 */
function columnInside(state: EditorState, item: SyntaxNode, parent: SyntaxNode, quoteDepth: number) {
  const start = contentColumn(state, parent, quoteDepth)
  const neighbour = lastNestedItem(parent) ?? listsIn(item)[0]
  const around = parentItem(item)
  const offset = neighbour
    ? markerColumn(state, neighbour, quoteDepth) - start
    : around
      ? markerColumn(state, item, quoteDepth) - contentColumn(state, around, quoteDepth)
      : 0
  // Further in, the marker would be text.
  return start + (offset >= 0 && offset < 4 ? offset : 0)
}

/**
 * Moves items one level, into the item above them or out of the item around them.
 * When they move in, their nested lists don't follow, and so become their neighbours.
 */
function moveItems(
  target: CommandTarget,
  {items, container}: SelectedItems,
  parent: SyntaxNode,
  direction: 1 | -1,
  visual: boolean,
): boolean {
  const {state} = target
  const {doc} = state
  const quoteDepth = quoteDepthOf(container)
  const column =
    direction > 0
      ? columnInside(state, items[0], parent, quoteDepth)
      : markerColumn(state, parent, quoteDepth)

  const nested = new Set<number>()
  const changes = new ListChanges(state, visual, quoteDepth, line => nested.has(line))
  for (const item of items) {
    // What stands further inside comes later, and decides.
    const moved = new Map<number, number>()
    for (const part of direction > 0 ? [item, ...listsIn(item)] : [item]) {
      const last = doc.lineAt(listContentEnd(part)).number
      for (let line = doc.lineAt(part.from).number; line <= last; line++) {
        moved.set(line, column - markerColumn(state, part, quoteDepth))
        if (part !== item) nested.add(line)
      }
    }
    for (const [line, columns] of moved) changes.shiftLine(line, columns)
  }
  renumberMoved(state, changes, items, parent, direction)

  // An item that begins on the line of the one around it takes that one's place.
  const isOnParentLine = direction < 0 && items[0].from <= doc.lineAt(parent.from).to
  const outer = isOnParentLine ? [{from: parent.from, to: items[0].from}] : []
  const changeSet = state.changes([...outer, ...changes.changes])
  target.dispatch(
    state.update({
      changes: changeSet,
      selection: state.selection.map(changeSet, 1),
      scrollIntoView: true,
      annotations: isolateHistory.of("after"),
      userEvent: "input.indent",
    }),
  )
  return true
}

/** Lets the lists count on that items leave and come to. There they become items of the same kind as the others. */
function renumberMoved(
  state: EditorState,
  changes: ListChanges,
  items: SelectedItems["items"],
  parent: SyntaxNode,
  direction: 1 | -1,
) {
  const own = itemNumber(state, items[0])
  const above = direction > 0 ? lastNestedItem(parent) : parent
  // An item's own ones can become its neighbours.
  const neighbour = above ?? listsIn(items[0])[0]?.getChild("ListItem")
  const number = neighbour && itemNumber(state, neighbour)
  const last = items.at(-1)!
  if (direction < 0 && number) changes.renumberAfter(parent, number.value, items.length)
  if (own) {
    const lastNumber = itemNumber(state, last)?.value ?? own.value
    // What followed items that move out now is a list inside the last of them.
    const before =
      direction > 0
        ? (itemNumber(state, parent)?.value ?? own.value - 1)
        : nextNumberIn(state, last, own.delimiter) - 1
    changes.renumberAfter(last, lastNumber, before - lastNumber)
  }
  const group = neighbour && markerGroupOf(state, neighbour)
  const start = above && number ? number.value + 1 : 1
  for (const [index, item] of items.entries())
    if (!group) changes.setNumber(item, start + index)
    else {
      const marker = number ? `${start + index}${number.delimiter}` : group.marker
      changes.setMarker(item, marker, direction < 0 ? group.box !== "" : undefined)
    }
}

/** Takes one unit of indentation from a line in a quote. */
export function dedentLine(target: CommandTarget): boolean {
  const {state} = target
  const {main} = state.selection
  const line = state.doc.lineAt(main.head)
  const prefix = quotePrefix(line.text)
  if (isLocked(target.state) || !main.empty || !prefix) return false
  const [blanks] = /^[ \t]*/.exec(line.text.slice(prefix.length))!
  if (!blanks) return true
  const columns = Math.max(0, countColumn(blanks, state.tabSize) - getIndentUnit(state))
  const from = line.from + prefix.length
  target.dispatch(
    state.update({
      changes: {from, to: from + blanks.length, insert: indentString(state, columns)},
      userEvent: "delete.dedent",
    }),
  )
  return true
}
