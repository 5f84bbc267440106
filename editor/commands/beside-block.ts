// Code, formulas and rules end with their line: text right beside them would destroy them.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {closingFence, nodeAt, outward} from "../syntax"
import {drawnBlockBeside} from "../visual"
import {continuationPrefix} from "./lists/items"
import {paragraphBreak} from "./paragraph-gaps"

/** The blank line between such a block and a paragraph beside it. */
export const gapBeside = (state: EditorState, block: SyntaxNode): string =>
  paragraphBreak(continuationPrefix(state, block.from))

/** The block whose last line ends at a position, with nothing but blanks between them. */
export function blockEndingAt(state: EditorState, position: number): SyntaxNode | undefined {
  const drawn = drawnBlockBeside(state, position, -1)
  if (drawn) return [...outward(nodeAt(state, position, -1))].findLast(({from}) => from >= drawn.from)
  const line = state.doc.lineAt(position)
  const end = line.from + line.text.slice(0, position - line.from).trimEnd().length
  if (line.text.slice(end - line.from).trim()) return
  return [...outward(nodeAt(state, end, -1))].find(node => {
    if (node.name === "FencedCode") return node.from < line.from && closingFence(node)?.to === end
    // Stars may still become the beginning of a format.
    return node.name === "HorizontalRule" && /[-_]/.test(state.sliceDoc(end - 1, end))
  })
}
