// Small questions about syntax nodes.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode, Tree} from "@lezer/common"

const isQuoteMark = (node: SyntaxNode) => node.name === "QuoteMark"

/** The ancestor, or the node itself, that stands directly in the document, or with `stopAtQuote` in a quote. */
export function topLevelBlock(node: SyntaxNode, stopAtQuote = false): SyntaxNode {
  let block = node
  for (let {parent} = block; parent && parent.name !== "Document"; {parent} = block) {
    if (stopAtQuote && parent.name === "Blockquote") break
    block = parent
  }
  return block
}

/** The last child that is no quote mark. */
export function lastContentChild(node: SyntaxNode): SyntaxNode | null {
  let child = node.lastChild
  while (child && isQuoteMark(child)) child = child.prevSibling
  return child
}

/** The previous (direction below 0) or next sibling that is no quote mark. */
export function adjacentSibling(node: SyntaxNode, direction: number): SyntaxNode | null {
  const step = (from: SyntaxNode) => (direction < 0 ? from.prevSibling : from.nextSibling)
  let sibling = step(node)
  while (sibling && isQuoteMark(sibling)) sibling = step(sibling)
  return sibling
}

/** What stands between the opening and the closing mark of an inline node. */
export function markContentRange(node: SyntaxNode): {from: number; to: number} {
  const {firstChild, lastChild} = node
  return {
    from: firstChild?.name.endsWith("Mark") ? firstChild.to : node.from,
    to: lastChild?.name.endsWith("Mark") ? lastChild.from : node.to,
  }
}

/**
 * The text that a further line of a list item begins with: the first line's text before the item's marker,
 * then spaces as wide as the marker. Nothing when no list marker stands where the item starts.
 */
export function listContinuationIndent(state: EditorState, item: SyntaxNode): string | undefined {
  const line = state.doc.lineAt(item.from)
  const marker = /^(?:[-+*]|\d+[.)])[ \t]+/.exec(line.text.slice(item.from - line.from))
  if (!marker) return
  const before = line.text.slice(0, item.from - line.from)
  return before + " ".repeat(marker[0].length + (before.endsWith(">") ? 1 : 0))
}

/** Whether a block of display math, which the tree shows as fenced code. */
export const isMathBlock = (state: EditorState, node: SyntaxNode) =>
  node.name === "FencedCode" && state.sliceDoc(node.from, node.from + 2) === "$$"

/** Whether a fence is a single line: an opener with nothing below it. Closed one-line math doesn't count. */
export function isOneLineFence(state: EditorState, node: SyntaxNode): boolean {
  if (node.name !== "FencedCode" || state.doc.lineAt(node.from).to < node.to) return false
  return !isMathBlock(state, node) || node.firstChild?.to === node.to
}

/** The closing mark of a fenced block, if it has one. */
export function closingFence(node: SyntaxNode): SyntaxNode | null {
  const last = node.lastChild
  return last && last.name === "CodeMark" && last.from > node.from ? last : null
}

/** At the document's end, the fenced block that reaches it because nothing closes it. */
export function unclosedFenceAtEnd(
  state: EditorState,
  position: number,
  tree: Tree | SyntaxNode,
): SyntaxNode | undefined {
  if (position !== state.doc.length) return
  for (let node: SyntaxNode | null = tree.resolve(position, -1); node; node = node.parent)
    if (node.name === "FencedCode")
      return isOneLineFence(state, node) || closingFence(node) ? undefined : node
}
