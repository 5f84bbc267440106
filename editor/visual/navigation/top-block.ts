import {ensureSyntaxTree, syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode, Tree} from "@lezer/common"
import {topLevelBlock} from "../../syntax"

/** How far past a position the parser is driven, and for how many milliseconds. */
const reach = 512
const budget = 10

function parseFurther(state: EditorState, tree: Tree, needed: number, position: number): Tree {
  const {length} = state.doc
  if (tree.length >= Math.min(length, needed)) return tree
  return ensureSyntaxTree(state, Math.min(length, position + reach), budget) ?? syntaxTree(state)
}

function blockIn({topNode}: Tree, position: number, side: -1 | 1): SyntaxNode | undefined {
  let node: SyntaxNode | null = topNode.resolve(position, side)
  if (!node.parent) {
    const after = topNode.childAfter(position)
    const before = topNode.childBefore(position)
    node = after?.from === position ? after : before?.to === position ? before : null
  }
  return node ? topLevelBlock(node) : undefined
}

/** The top-level block at a position; one that begins or ends there when it stands between two. */
export function topBlockAt(state: EditorState, position: number, side: -1 | 1): SyntaxNode | undefined {
  const tree = parseFurther(state, syntaxTree(state), position + 1, position)
  const block = blockIn(tree, position, side)
  if (!block || block.nextSibling || block.to >= state.doc.length) return block
  const further = parseFurther(state, tree, block.to + reach, block.to)
  return further === tree ? block : blockIn(further, position, side)
}
