// Formatted text, links and the like as the pointer meets them: their marks are hidden, or out of its way.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {markContentRange, nodeAt, outward, type TextRange} from "../../syntax"
import {INLINE_FORMAT_NODES} from "../decorations/inline/pass"

/** The inline constructs that hold a position or touch it, each once; those around others come after them. */
export function inlineConstructsAt(state: EditorState, ...positions: number[]): SyntaxNode[] {
  const found = new Map<string, SyntaxNode>()
  for (const position of positions)
    for (const side of [-1, 1] as const)
      for (const node of outward(nodeAt(state, position, side)))
        if (INLINE_FORMAT_NODES.has(node.name)) found.set(`${node.name} ${node.from} ${node.to}`, node)
  return [...found.values()]
}

function contentOf(node: SyntaxNode): TextRange {
  const [opening, closing] = node.getChildren("LinkMark")
  return opening && closing ? {from: opening.to, to: closing.from} : markContentRange(node)
}

/** The text of a construct without any marks at its ends, those of constructs in it included. */
export function shownRange(node: SyntaxNode): TextRange {
  let {from, to} = contentOf(node)
  for (let child = node.firstChild; child; child = child.nextSibling) {
    if (!INLINE_FORMAT_NODES.has(child.name)) continue
    const shown = shownRange(child)
    if (child.from === from) from = shown.from
    if (child.to === to) to = shown.to
  }
  return {from, to}
}

/** A selection that takes the marks along of every construct whose text it covers. */
export function expandToInlineNode(state: EditorState, anchor: number, head: number) {
  if (anchor === head) return {anchor, head}
  let from = Math.min(anchor, head)
  let to = Math.max(anchor, head)
  for (const node of inlineConstructsAt(state, from, to)) {
    const shown = shownRange(node)
    const [selectedFrom, selectedTo] = [from, to]
    if (selectedFrom > shown.from || selectedTo < shown.to) continue
    if (selectedFrom >= node.from) from = node.from
    if (selectedTo <= node.to) to = node.to
  }
  return anchor < head ? {anchor: from, head: to} : {anchor: to, head: from}
}
