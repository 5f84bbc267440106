import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState} from "@codemirror/state"
import {nodeAt, outward} from "../../syntax"

/** The kinds of emphasis that enclose the whole selection. */
function enclosingEmphasis(state: EditorState): Set<string> {
  const {from, to} = state.selection.main
  const kinds = [...outward(nodeAt(state, from, 0)), ...outward(nodeAt(state, from, -1))]
    .filter(({name}) => name === "StrongEmphasis" || name === "Emphasis")
    .filter(({firstChild, lastChild}) => firstChild!.to <= from && lastChild!.from >= to)
  return new Set(kinds.map(({name}) => name))
}

/** Text for a place that is emphasised already, without the marks that would double it. */
export function withoutDoubledEmphasis(state: EditorState, text: string): string {
  const kinds = enclosingEmphasis(state)
  const {topNode} = markdownLanguage.parser.parse(text)
  const paragraph = topNode.firstChild
  if (!kinds.size || paragraph?.name !== "Paragraph" || paragraph.nextSibling) return text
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
