// Pasting a list into a list: it goes on there, instead of starting another one inside an item.
import type {ChangeSpec, EditorState} from "@codemirror/state"
import {type ItemLine, quoteDepthOf, readItemLine, readMarkerGroup} from "../../syntax"
import {listItemAt} from "../lists/items"
import {ListChanges} from "../lists/numbering"

const isNumber = (marker: string) => /^\d/.test(marker)

interface Place {
  item: ItemLine
  /** The pasted items follow the one at whose end the caret is; otherwise the first takes the selection's place. */
  follow: boolean
}

function placeFor(state: EditorState, marker: string): Place | undefined {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.from)
  const item = readItemLine(line.text)
  const reachesLineEnd = main.to === state.doc.lineAt(main.to).to
  if (ranges.length > 1 || !reachesLineEnd || !item || !listItemAt(state, main.from)) return
  if (isNumber(item.marker) !== isNumber(marker)) return
  const fills = main.from - line.from === item.contentStart
  return fills || main.empty ? {item, follow: !fills} : undefined
}

/** Rewrites pasted items, which begin at the line's start, as the ones after an item. */
function continueItems({item, follow}: Place, lines: string[]): {text: string; added: number} {
  const {lead, marker, blanks} = item
  const isOrdered = isNumber(marker)
  const first = Number.parseInt(marker, 10)
  let added = 0
  let pastedWidth = 0
  let width = marker.length + blanks.length
  const rewritten = lines.map((line, index) => {
    const group = readMarkerGroup(line)
    const groupWidth = group ? group.marker.length + group.blanks.length : 0
    if (index === 0 && !follow) {
      pastedWidth = groupWidth
      return line.slice(item.box && group ? group.length : groupWidth)
    }
    if (!line) return lead.includes(">") ? lead.trimEnd() : ""
    if (group && isNumber(group.marker) === isOrdered) {
      added++
      const next = isOrdered ? `${first + added}${marker.at(-1)}` : marker
      pastedWidth = groupWidth
      width = next.length + blanks.length
      return lead + next + blanks + line.slice(groupWidth)
    }
    const isInside = line.startsWith(" ".repeat(pastedWidth))
    return isInside ? lead + " ".repeat(width) + line.slice(pastedWidth) : lead + line
  })
  return {text: (follow ? "\n" : "") + rewritten.join("\n"), added}
}

export interface ListPaste {
  text: string
  /** The numbers of the items below. */
  further: ChangeSpec[]
}

/** What replaces the selection when a list is pasted at an item of the same kind; nothing elsewhere. */
export function pasteIntoList(state: EditorState, text: string): ListPaste | undefined {
  const lines = text.split("\n")
  const pasted = readItemLine(lines[0]!)
  const place = pasted && placeFor(state, pasted.marker)
  if (!place) return
  const {from, to} = state.selection.main
  const line = state.doc.lineAt(from)
  // An item that was copied here comes back as it was.
  const before = line.text.slice(0, from - line.from)
  if (!place.follow && text.startsWith(before)) return {text: text.slice(before.length), further: []}

  const own = lines.map(line => (line.startsWith(pasted.lead) ? line.slice(pasted.lead.length) : line))
  const {text: rewritten, added} = continueItems(place, own)
  const item = listItemAt(state, from)!
  const changes = new ListChanges(state, true, quoteDepthOf(place.item.lead))
  const isWithinItem = state.doc.lineAt(to).number === line.number
  if (isNumber(place.item.marker) && isWithinItem)
    changes.renumberAfter(item, Number.parseInt(place.item.marker, 10), added)
  return {text: rewritten, further: changes.changes}
}
