// Finding one's way in the Markdown syntax tree.
import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isHeading} from "../markdown/syntax-tree"

export {isHeading}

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

type Named<Name extends string> = SyntaxNode & {readonly name: Name}

export const isListItem = (node: SyntaxNode | null | undefined): node is Named<"ListItem"> =>
  node?.name === "ListItem"

export const isList = (
  node: SyntaxNode | null | undefined,
): node is Named<"BulletList"> | Named<"OrderedList"> =>
  node?.name === "BulletList" || node?.name === "OrderedList"

/** A paragraph, the text of a task, or a heading: what the user takes for one block of text. */
export const isTextBlock = (node: SyntaxNode) =>
  node.name === "Paragraph" || node.name === "Task" || isHeading(node)

/** Blocks whose text isn't Markdown. */
export const isRawBlock = (node: SyntaxNode) =>
  node.name === "FencedCode" || node.name === "CodeBlock" || node.name === "HTMLBlock"

/** The innermost quote that a node is or lies in. */
export function closestBlockquote(node: SyntaxNode | null): SyntaxNode | undefined {
  for (const current of outward(node)) if (current.name === "Blockquote") return current
}
