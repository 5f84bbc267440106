import type {EditorState} from "@codemirror/state"
import type {SyntaxNode, Tree} from "@lezer/common"
import {countLeading} from "../../../packages/core"
import {adjacentSibling, childBeside, contentEnd} from "../nodes"

/** The room between two neighbouring blocks of a quote. */
interface QuoteGap {
  from: number
  to: number
  before: SyntaxNode | null
  after: SyntaxNode | null
}

interface QuoteCache {
  tree: Tree
  /** By the start of the quote. */
  gaps: Map<number, QuoteGap[]>
  ends: Map<number, number>
}

const caches = new WeakMap<EditorState, QuoteCache>()

function cacheOf(state: EditorState, top: SyntaxNode): QuoteCache {
  const tree = top.tree!
  let cache = caches.get(state)
  if (cache?.tree !== tree) caches.set(state, (cache = {tree, gaps: new Map(), ends: new Map()}))
  return cache
}

/** The content end of a node; that of a quote is looked up once for each tree. */
export function containerContentEnd(state: EditorState, top: SyntaxNode, node: SyntaxNode): number {
  if (node.name !== "Blockquote") return contentEnd(node)
  const {ends} = cacheOf(state, top)
  let end = ends.get(node.from)
  if (end === undefined) ends.set(node.from, (end = contentEnd(node)))
  return end
}

/** Index of the last entry that starts at or before a position, or -1. */
export const lastStartingBy = (ranges: readonly {from: number}[], position: number) =>
  countLeading(ranges, ({from}) => from <= position) - 1

function findGap(state: EditorState, top: SyntaxNode, quote: SyntaxNode, position: number): QuoteGap {
  const before = childBeside(quote, position, -1)
  let after = childBeside(quote, position, 1)
  while (after && containerContentEnd(state, top, after) < position) after = adjacentSibling(after, 1)
  return {
    from: before ? containerContentEnd(state, top, before) + 1 : quote.from,
    to: after ? after.from : quote.to + 1,
    before,
    after,
  }
}

/** The gap of a quote around a position. */
export function quoteGapAt(
  state: EditorState,
  top: SyntaxNode,
  quote: SyntaxNode,
  position: number,
): QuoteGap {
  const {gaps} = cacheOf(state, top)
  let known = gaps.get(quote.from)
  if (!known) gaps.set(quote.from, (known = []))
  const index = lastStartingBy(known, position)
  const candidate = known[index]
  if (candidate && position < candidate.to) return candidate
  const gap = findGap(state, top, quote, position)
  known.splice(lastStartingBy(known, gap.from) + 1, 0, gap)
  return gap
}
