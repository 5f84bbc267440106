/*
 * Walks an inline node's syntax tree and collects the stretches between its hidden parts, clipped
 * to the node's content range.
 */
import type {SyntaxNode} from "@lezer/common"
import {markContentRange, type TextRange} from "./nodes"

const formatting = new Set(["StrongEmphasis", "Emphasis", "Strikethrough", "Highlight"])
const notText = /Mark$|^(?:URL|LinkTitle|LinkLabel|HTMLTag)$/

/** The pieces of an inline node that are shown as text: without marks, addresses and titles. */
export function inlineContentRanges(node: SyntaxNode): TextRange[] {
  const {from, to} = markContentRange(node)
  // These come back as one piece, so marks nested inside them stay in the range.
  if (formatting.has(node.name)) return [{from, to}]
  const ranges: TextRange[] = []
  let start = from
  const addUpTo = (end: number) => {
    if (start < end) ranges.push({from: start, to: end})
  }
  node.cursor().iterate(({name, from: hiddenFrom, to: hiddenTo}) => {
    if (!notText.test(name)) return true
    addUpTo(Math.min(hiddenFrom, to))
    // A hidden part before the content must not move the start back.
    start = Math.max(start, hiddenTo)
    return false
  })
  addUpTo(to)
  return ranges
}
