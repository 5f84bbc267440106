import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import {listItemAt} from "../lists/items"
import {type ItemLine, readItemLine, readMarkerGroup} from "../lists/marker"
import {nodeAt, outward} from "../tree"
import {fitIntoPlace} from "./fit"

/** Formatting that pasted text brings along, where it matters to the place that it lands in. */
export interface PastedFormatting {
  inline: boolean
  list: boolean
}

/** The kinds of emphasis that enclose the whole selection. */
function enclosingEmphasis(state: EditorState): Set<string> {
  const {from, to} = state.selection.main
  const kinds = [...outward(nodeAt(state, from, 0)), ...outward(nodeAt(state, from, -1))]
    .filter(({name}) => name === "StrongEmphasis" || name === "Emphasis")
    .filter(({firstChild, lastChild}) => firstChild!.to <= from && lastChild!.from >= to)
  return new Set(kinds.map(({name}) => name))
}

/** Text for a place that is emphasised already loses the marks that would double it. */
function withoutEmphasis(text: string, kinds: Set<string>): string {
  const {topNode} = markdownLanguage.parser.parse(text)
  const paragraph = topNode.firstChild
  if (paragraph?.name !== "Paragraph" || paragraph.nextSibling) return text
  let result = ""
  let position = 0
  topNode.tree!.iterate({
    enter({node}) {
      if (node.name !== "EmphasisMark" || !kinds.has(node.parent!.name)) return
      result += text.slice(position, node.from)
      position = node.to
    },
  })
  return result + text.slice(position)
}

const isNumber = (marker: string) => /^\d/.test(marker)

/**
 * The item with which a pasted list can go on: the one whose text is replaced, or at whose end the caret is.
 * In the second case the pasted items follow it.
 */
function itemToContinue(state: EditorState, text: string): {item: ItemLine; follow: boolean} | undefined {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.from)
  const item = readItemLine(line.text)
  const pasted = readMarkerGroup(text)
  if (ranges.length > 1 || main.to !== line.to || !item || !pasted || !listItemAt(state, main.from)) return
  if (isNumber(item.marker) !== isNumber(pasted.marker)) return
  const fills = main.from - line.from === item.contentStart
  return fills || main.empty ? {item, follow: !fills} : undefined
}

/** Rewrites a pasted list as the rest of the list that it is pasted into. Its first item fills the empty one. */
function continueList(item: ItemLine, text: string): string {
  const {lead, marker, blanks} = item
  const isOrdered = isNumber(marker)
  let number = Number.parseInt(marker, 10)
  let pastedWidth = 0
  let width = marker.length + blanks.length
  return text
    .split("\n")
    .map((line, index) => {
      const group = readMarkerGroup(line)
      const groupWidth = group ? group.marker.length + group.blanks.length : 0
      if (index === 0) {
        pastedWidth = groupWidth
        return line.slice(item.box && group ? group.length : groupWidth)
      }
      if (!line) return lead.includes(">") ? lead.trimEnd() : ""
      if (group && isNumber(group.marker) === isOrdered) {
        const next = isOrdered ? `${++number}${marker.at(-1)}` : marker
        pastedWidth = groupWidth
        width = next.length + blanks.length
        return lead + next + blanks + line.slice(groupWidth)
      }
      const isInside = line.startsWith(" ".repeat(pastedWidth))
      return isInside ? lead + " ".repeat(width) + line.slice(pastedWidth) : lead + line
    })
    .join("\n")
}

/** What replaces the selection by pasted Markdown, so that it fits the emphasis, list or quote where it lands. */
export function pasteMarkdownText(
  state: EditorState,
  text: string,
  formatting?: PastedFormatting,
): TransactionSpec {
  let insert = text
  const isSingle = state.selection.ranges.length === 1
  if (formatting?.inline && isSingle) {
    const kinds = enclosingEmphasis(state)
    if (kinds.size) insert = withoutEmphasis(insert, kinds)
  }
  const list = formatting?.list ? itemToContinue(state, insert) : undefined
  if (list) insert = continueList(list.item, list.follow ? `${list.item.marker} \n${insert}` : insert)
  else if (formatting) insert = fitIntoPlace(state, insert)
  return state.replaceSelection(insert)
}
