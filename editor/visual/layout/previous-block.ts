import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, contentEnd, lineNumberAt} from "../../syntax"

export interface PreviousBlock {
  previous: SyntaxNode | null
  /** Name of the block that the space above is reckoned from. */
  kind: string | undefined
  /** Whether empty paragraphs show between the two. */
  extraParagraphs: boolean
}

const longestFenceLine = 64

/** A paragraph that is written like display math takes the room of a code block. */
function looksLikeMath(state: EditorState, paragraph: SyntaxNode) {
  const {from, to} = paragraph
  if (!/^\$\$[ \t]*\n/.test(state.sliceDoc(from, Math.min(to, from + 66)))) return false
  const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)]
  return (
    first.number !== last.number &&
    [first, last].every(line => line.length <= longestFenceLine && line.text.trim() === "$$")
  )
}

/** What stands above a node, seen from a line of it. */
export function classifyPreviousBlock(state: EditorState, node: SyntaxNode, line: number): PreviousBlock {
  const previous = adjacentSibling(node, -1)
  const extraParagraphs = previous
    ? line >= lineNumberAt(state, contentEnd(previous)) + 4
    : line >= lineNumberAt(state, node.parent?.from ?? 0) + 2
  let kind = previous?.name
  if (extraParagraphs) kind = "Paragraph"
  else if (previous && kind === "Paragraph" && looksLikeMath(state, previous)) kind = "FencedCode"
  return {previous, kind, extraParagraphs}
}
