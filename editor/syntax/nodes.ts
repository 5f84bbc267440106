// Questions about syntax nodes: what they are, what stands around them, where they end.
import {syntaxTree} from "@codemirror/language"
import {countColumn, type EditorState} from "@codemirror/state"
import type {SyntaxNode, Tree} from "@lezer/common"
import {continuedPrefix} from "./list-marker"

/** The innermost Markdown node at a position; -1 also enters nodes that end there, 1 those that begin there. */
export const nodeAt = (state: EditorState, position: number, side: -1 | 0 | 1 = 0): SyntaxNode =>
  syntaxTree(state).resolve(position, side)

export const topNode = (state: EditorState): SyntaxNode => syntaxTree(state).topNode

/** A node and everything around it, from the inside out. */
export function* outward(node: SyntaxNode | null): Generator<SyntaxNode> {
  for (let current = node; current; current = current.parent) yield current
}

/** The innermost node around a position that has one of the names. */
export function enclosing(
  state: EditorState,
  position: number,
  side: -1 | 0 | 1,
  ...names: string[]
): SyntaxNode | undefined {
  for (const node of outward(nodeAt(state, position, side))) if (names.includes(node.name)) return node
}

export interface TextRange {
  from: number
  to: number
}

type Named<Name extends string> = SyntaxNode & {readonly name: Name}

export const isListItem = (node: SyntaxNode | null | undefined): node is Named<"ListItem"> =>
  node?.name === "ListItem"

export const isList = (
  node: SyntaxNode | null | undefined,
): node is Named<"BulletList"> | Named<"OrderedList"> =>
  node?.name === "BulletList" || node?.name === "OrderedList"

export const isHeadingName = (name: string) => /^(?:ATX|Setext)Heading\d$/.test(name)

export const isHeading = ({name}: SyntaxNode) => isHeadingName(name)

/** From 1 to 6; 0 for what is no heading. */
export const headingLevel = ({name}: SyntaxNode) => (isHeadingName(name) ? Number(name.at(-1)) : 0)

/** A paragraph, the text of a task, or a heading: what the user takes for one block of text. */
export const isTextBlock = (node: SyntaxNode) =>
  node.name === "Paragraph" || node.name === "Task" || isHeading(node)

/** Blocks whose text isn't Markdown. */
export const isRawBlock = ({name}: SyntaxNode) =>
  name === "FencedCode" || name === "CodeBlock" || name === "HTMLBlock"

/** Those, and the properties that a document begins with. */
export const isLiteralBlock = (node: SyntaxNode) => isRawBlock(node) || node.name === "FrontMatter"

/** The innermost quote that a node is or lies in. */
export function closestBlockquote(node: SyntaxNode | null): SyntaxNode | undefined {
  for (const current of outward(node)) if (current.name === "Blockquote") return current
}

/** Whether a node is the mark of a footnote in a text, which shows as one sign. */
export const isFootnoteMark = (state: EditorState, {name, from}: SyntaxNode) =>
  name === "Link" && state.sliceDoc(from, from + 2) === "[^"

/** Whether a block is the text of a footnote, which begins with its label. */
export const isFootnoteText = ({doc}: EditorState, {from}: SyntaxNode) =>
  /^\[\^[^\]]+\]:/.test(doc.sliceString(from, doc.lineAt(from).to))

export const lineNumberAt = (state: EditorState, position: number) => state.doc.lineAt(position).number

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

/** The child of a container that stands before (direction below 0) or behind a position and is no quote mark. */
export function childBeside(container: SyntaxNode, position: number, direction: number): SyntaxNode | null {
  const child = direction < 0 ? container.childBefore(position) : container.childAfter(position)
  return child && isQuoteMark(child) ? adjacentSibling(child, direction) : child
}

const isContainer = (node: SyntaxNode) => node.name === "Blockquote" || isListItem(node) || isList(node)

/** The position of a node's last character; in quotes and lists, that of the last block's. */
export function contentEnd(node: SyntaxNode): number {
  let inner = node
  while (isContainer(inner)) {
    const child = lastContentChild(inner)
    if (!child) return inner.from
    inner = child
  }
  return Math.max(inner.from, inner.to - 1)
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
  const {from, text} = state.doc.lineAt(item.from)
  const marker = /^(?:[-+*]|\d+[.)])[ \t]+/.exec(text.slice(item.from - from))
  if (!marker) return
  const start = item.from - from
  const width = countColumn(text, 4, start + marker[0].length) - countColumn(text, 4, start)
  const before = continuedPrefix(text.slice(0, start))
  return before + " ".repeat(width + (before.endsWith(">") ? 1 : 0))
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
