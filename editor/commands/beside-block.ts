// Code, formulas and rules end with their line: text right beside them would destroy them.
import type {EditorState, TransactionSpec} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {closingFence, nodeAt, outward} from "../syntax"
import {continuationPrefix} from "./lists/items"
import {gapBelow, paragraphBreak} from "./paragraph-gaps"

/** The blank line between such a block and a paragraph beside it. */
export const gapBeside = (state: EditorState, block: SyntaxNode): string =>
  paragraphBreak(continuationPrefix(state, block.from))

/** The block whose last line ends at a position, with nothing but blanks between them. */
export function blockEndingAt(state: EditorState, position: number): SyntaxNode | undefined {
  const line = state.doc.lineAt(position)
  const end = line.from + line.text.slice(0, position - line.from).trimEnd().length
  if (line.text.slice(end - line.from).trim()) return
  return [...outward(nodeAt(state, end, -1))].find(node => {
    if (node.name === "FencedCode") return node.from < line.from && closingFence(node)?.to === end
    // Stars may still become the beginning of a format.
    return node.name === "HorizontalRule" && state.sliceDoc(end - 1, end) === "-"
  })
}

const beginsWithLine = /^(?:FencedCode|HorizontalRule|HTMLBlock)$/

/** Puts text that comes to an edge of such a block above or below it; nothing elsewhere. */
export function insertBeside(
  state: EditorState,
  position: number,
  text: string,
): TransactionSpec | undefined {
  const below = [...outward(nodeAt(state, position, 1))].find(
    ({name, from}) => from === position && beginsWithLine.test(name),
  )
  const above = below ? undefined : blockEndingAt(state, position)
  const block = below ?? above
  if (!block) return
  const gap = gapBeside(state, block)
  const lines = text.replaceAll("\n", gap.slice(gap.lastIndexOf("\n")))
  const from = below ? below.from : state.doc.lineAt(position).to
  const insert = below ? lines + gap : gap + lines + gapBelow(state, block)
  return {changes: {from, insert}, selection: {anchor: from + (below ? 0 : gap.length) + lines.length}}
}
