// Which block a block would be joined with.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {type AlertHead, alertHeadOf, isList, isListItem, lastContentChild, outward} from "../../syntax"
import type {Direction} from "./delete"

/** A paragraph, a task's text or a heading. */
export const isJoinable = (node: SyntaxNode) => /^(?:Paragraph|Task|ATXHeading\d)$/.test(node.name)

/** Where a block's text begins: after its heading mark or task box. */
export function contentStart(state: EditorState, block: SyntaxNode) {
  const pattern =
    block.name === "Task" ? /^\[[ xX]\][ \t]*/ : block.name === "Paragraph" ? /^/ : /^#{1,6}[ \t]*/
  const {to} = state.doc.lineAt(block.from)
  return block.from + pattern.exec(state.sliceDoc(block.from, Math.min(to, block.to)))![0].length
}

/** The head of an alert that a block begins with, where the page shows a header in its place. */
export function alertHeadIn(state: EditorState, {parent, from}: SyntaxNode): AlertHead | undefined {
  const head = parent?.name === "Blockquote" ? alertHeadOf(state, parent) : undefined
  return head?.isAlone && head.from === from ? head : undefined
}

const isMark = (node: SyntaxNode) => node.name === "QuoteMark" || node.name === "ListMark"

/** The next block in a direction within the same container. */
export function neighbourOf(node: SyntaxNode, direction: Direction): SyntaxNode | null {
  const step = (from: SyntaxNode) => (direction < 0 ? from.prevSibling : from.nextSibling)
  let neighbour = step(node)
  while (neighbour && isMark(neighbour)) neighbour = step(neighbour)
  return neighbour
}

/** What follows a block, also when the block ends its list or quote. */
export function blockBelow(block: SyntaxNode): SyntaxNode | undefined {
  for (const node of outward(block)) {
    const next = neighbourOf(node, 1)
    if (next) return next
  }
}

/** A container's last block to what stands below it, its first to what stands above. */
export function edgeBlock(container: SyntaxNode, direction: Direction): SyntaxNode | null {
  if (direction < 0) return lastContentChild(container)
  let child = container.firstChild
  while (child && isMark(child)) child = child.nextSibling
  return child
}

/** The block next to a quote or list that stands before or after it: the nearest one inside, however deep. */
export function innermostEdge(block: SyntaxNode | null | undefined, direction: Direction) {
  let inner = block
  while (inner && (inner.name === "Blockquote" || isList(inner) || isListItem(inner)))
    inner = edgeBlock(inner, direction)
  return inner
}
