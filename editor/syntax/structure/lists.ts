// Blank lines can make one Markdown list look like several: where it splits, and into what.

import {syntaxTree} from "@codemirror/language"
import type {EditorState, Line, Text} from "@codemirror/state"
import type {SyntaxNode, Tree} from "@lezer/common"
import {adjacentSibling, contentEnd, isList, lineNumberAt, type TextRange} from "../nodes"
import {type BlankRun, blankRunAt} from "./blank-runs"
import {lastStartingBy} from "./quote-gaps"

/** Two items look like two lists when at least this many lines lie from one to the other. */
const gapLines = 4

/** The blank run that makes two items, the first above the second, look like two lists. */
export function listGapBetween(
  state: EditorState,
  above: SyntaxNode,
  below: SyntaxNode,
): BlankRun | undefined {
  const belowLine = lineNumberAt(state, below.from)
  if (belowLine < lineNumberAt(state, above.from) + gapLines) return
  if (belowLine < lineNumberAt(state, contentEnd(above)) + gapLines) return
  const run = blankRunAt(state, belowLine - 1)
  if (!run?.keepAt(run.first + 1)) return
  const liesBetween = (before: SyntaxNode | null, after: SyntaxNode | null) =>
    before !== null && run.before?.from === before.from && run.after?.from === after?.from
  if (liesBetween(above, below)) return run
  const [listAbove, listBelow] = [above.parent, below.parent]
  if (listAbove?.from !== listBelow?.from && liesBetween(listAbove, listBelow)) return run
}

const segmentCaches = new WeakMap<Text, {tree: Tree; byList: Map<number, TextRange[]>}>()

function buildSegments(state: EditorState, list: SyntaxNode): TextRange[] {
  const endOf = (node: SyntaxNode) =>
    list.parent?.name === "Blockquote" ? state.doc.lineAt(contentEnd(node)).to : node.to
  const segments: TextRange[] = []
  let {from} = list
  let item = list.getChild("ListItem")
  while (item) {
    const next = adjacentSibling(item, 1)
    if (next && listGapBetween(state, item, next)) {
      segments.push({from, to: endOf(item)})
      from = next.from
    }
    item = next
  }
  return [...segments, {from, to: endOf(list)}]
}

/**
 * The part of a top-level or quoted list that looks like a list of its own around a position.
 * @param extendTo end of text that follows the list's last part and belongs to it
 */
export function listSegmentAt(
  state: EditorState,
  list: SyntaxNode,
  position: number,
  extendTo?: number,
): TextRange | undefined {
  const parent = list.parent?.name
  if (parent !== "Document" && parent !== "Blockquote") return
  const tree = syntaxTree(state)
  let cache = segmentCaches.get(state.doc)
  if (cache?.tree !== tree) segmentCaches.set(state.doc, (cache = {tree, byList: new Map()}))
  let segments = cache.byList.get(list.from)
  if (!segments) cache.byList.set(list.from, (segments = buildSegments(state, list)))

  const index = Math.max(0, lastStartingBy(segments, position))
  const segment = segments[index]!
  const isLast = index === segments.length - 1
  return isLast && extendTo !== undefined && extendTo > segment.to
    ? {from: segment.from, to: extendTo}
    : segment
}

/** The line at a position when it holds a list marker and nothing else, or an empty paragraph between items. */
export function bareListMarkerLine(
  state: EditorState,
  position: number,
  allowQuoted = false,
): Line | undefined {
  const line = state.doc.lineAt(position)
  const top = syntaxTree(state).topNode
  const run = blankRunAt(state, line.number)
  if (run) {
    const betweenItems = run.before?.name === "ListItem" && run.after?.name === "ListItem"
    return run.keep && betweenItems && run.before?.parent?.parent?.name === "Document" ? line : undefined
  }
  const marker = top.resolve(line.to, -1)
  if (marker.name !== "ListMark" || marker.to !== line.to || marker.from < line.from) return
  const list = marker.parent?.parent
  const container = list && isList(list) ? list.parent?.name : undefined
  return container === "Document" || (allowQuoted && container === "Blockquote") ? line : undefined
}
