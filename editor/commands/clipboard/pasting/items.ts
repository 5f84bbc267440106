// Items that are pasted beside others of their kind become ones of the same list.
import type {ChangeSet, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {quoteDepthOf, quotePrefix, readItemLine} from "../../../syntax"
import {itemNumber, ListChanges} from "../../lists/numbering"

const isNumber = (marker: string) => /^\d/.test(marker)

/** Blocks for the line of an item's marker: behind a dash, another three would make a rule of all. */
export const besideMarker = (source: string, first: SyntaxNode | null) =>
  first?.name === "HorizontalRule" ? source.replace(/^-{3,}/, "___") : source

/** An item with another marker. Its further lines keep to its text. */
function withMarker(item: string, marker: string): string {
  const [old] = /^\S+/.exec(item)!
  const shift = marker.length - old.length
  const rest = item.slice(old.length)
  return (
    marker +
    (shift < 0
      ? rest.replace(RegExp(`\n {${-shift}}`, "g"), "\n")
      : rest.replace(/\n(?=.)/g, `\n${" ".repeat(shift)}`))
  )
}

/** A pasted list with the markers of an item of the same kind, its first number given; other lists as they are. Beside a task, text is one as well. */
export function withMarkersOf(
  state: EditorState,
  item: SyntaxNode,
  list: SyntaxNode,
  source: string,
  first: number,
) {
  const items = list.getChildren("ListItem")
  const own = readItemLine(state.doc.lineAt(item.from).text)
  if (!own || isNumber(own.marker) !== isNumber(source.slice(items[0]!.from))) return
  const number = itemNumber(state, item)
  let text = ""
  let position = 0
  for (const [index, {from, to, firstChild}] of items.entries()) {
    const marker = number ? `${first + index}${number.delimiter}` : own.marker
    const item = withMarker(source.slice(from, to), marker)
    const isTask = own.box && firstChild?.nextSibling?.name === "Paragraph"
    text += source.slice(position, from) + (isTask ? item.replace(/^\S+\s+/, "$&[ ] ") : item)
    position = to
  }
  return text + source.slice(position)
}

/** Lets the items behind one, or from it on, count on behind so many new ones. */
export function makeRoomForItems(
  state: EditorState,
  item: SyntaxNode,
  added: number,
  isAbove: boolean,
): ChangeSet {
  const number = itemNumber(state, item)
  const changes = new ListChanges(state, true, quoteDepthOf(quotePrefix(state.doc.lineAt(item.from).text)))
  if (number && added) {
    if (isAbove) changes.setNumber(item, number.value + added, number)
    changes.renumberAfter(item, number.value, added)
  }
  return state.changes(changes.changes)
}
