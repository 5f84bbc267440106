import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isBlankQuoteLine} from "../lines"
import {
  adjacentSibling,
  childBeside,
  isList,
  isRawBlock,
  lineNumberAt,
  topNode,
  unclosedFenceAtEnd,
} from "../nodes"
import {isHardBreakTailLine, listContinuationLine, quotedListContinuationLine} from "../text-blocks"
import {containerContentEnd, quoteGapAt} from "./quote-gaps"

/**
 * The blank lines between two blocks. The visual mode writes an empty paragraph as a blank line between
 * separating blank lines, so it shows some lines of a run and collapses the others.
 */
export interface BlankRun {
  /** Line numbers, both inclusive. */
  first: number
  last: number
  /** The blocks above and below, inside the same container. */
  before: SyntaxNode | null
  after: SyntaxNode | null
  /** Whether the line that was asked for shows as an empty paragraph. */
  keep: boolean
  keepAt(line: number): boolean
  /** Whether the run begins or ends its container. */
  edge: boolean
  /** Whether the run lies within a list item, where no blank line shows. */
  inList: boolean
}

type Neighbours = Pick<BlankRun, "before" | "after">

const isBlankLine = (state: EditorState, line: number) =>
  line >= 1 && line <= state.doc.lines && isBlankQuoteLine(state.doc.line(line).text)

const continuesBlock = (state: EditorState, line: number) =>
  quotedListContinuationLine(state, line) ||
  listContinuationLine(state, line) ||
  isHardBreakTailLine(state, line)

/**
 * A blank line inside a quote may belong to a list there by syntax, yet separate what stands around it:
 * then the run is the quote's, between two items where it lies between them.
 */
function quoteAroundList(state: EditorState, top: SyntaxNode, start: SyntaxNode, line: number) {
  let list: SyntaxNode | undefined
  let items: Neighbours | undefined
  let node: SyntaxNode | null = start
  for (; node && node.name !== "Blockquote"; node = node.parent) {
    if (isList(node)) list = node
    if (items || node.name !== "ListItem") continue
    const next = adjacentSibling(node, 1)
    if (
      next?.name === "ListItem" &&
      line > lineNumberAt(state, containerContentEnd(state, top, node)) &&
      line < lineNumberAt(state, next.from)
    )
      items = {before: node, after: next}
  }
  if (!node || !list || !(isBlankLine(state, line - 1) || isBlankLine(state, line + 1))) return
  if (items || line > lineNumberAt(state, containerContentEnd(state, top, list))) return {quote: node, items}
}

function neighboursAt(state: EditorState, top: SyntaxNode, container: SyntaxNode, line: number): Neighbours {
  const {from, to} = state.doc.line(line)
  if (container.name === "Blockquote") return quoteGapAt(state, top, container, from)
  return {before: childBeside(container, from, -1), after: childBeside(container, to, 1)}
}

/** Whether the containers from a node outward allow blank runs, and whether a list comes before any quote. */
function surroundings(start: SyntaxNode) {
  let inList = false
  let quoted = false
  for (let node: SyntaxNode | null = start; node; node = node.parent) {
    if (isRawBlock(node)) return
    if (node.name === "Blockquote") quoted = true
    else if (!quoted && isList(node)) inList = true
  }
  return {inList}
}

function keepRule({first, last, before, after}: Omit<BlankRun, "keep" | "keepAt" | "edge" | "inList">) {
  if (!before && !after) return (line: number) => first === last || (line - first) % 2 === 1
  const parity = before ? 1 : 0
  return (line: number) => (line - first) % 2 === parity && (line !== last || !after)
}

/** The lines between two blocks of a container, or between one of them and the container's own end. */
function linesBetween(
  state: EditorState,
  top: SyntaxNode,
  container: SyntaxNode,
  {before, after}: Neighbours,
) {
  let first = before
    ? lineNumberAt(state, containerContentEnd(state, top, before)) + 1
    : lineNumberAt(state, container.from)
  if (first <= state.doc.lines && isHardBreakTailLine(state, first)) first++
  return {first, last: after ? lineNumberAt(state, after.from) - 1 : lineNumberAt(state, container.to)}
}

/** Whether so many blank lines in a list stand between two items, or set a list within an item apart from its text. */
function partsList({before, after}: Neighbours, count: number) {
  if (!before || !after) return false
  if (before.name === "ListItem") return after.name === "ListItem"
  return count >= 3 && isList(after) && (before.name === "Paragraph" || before.name === "Task")
}

/**
 * The run of blank lines that holds a line; nothing when the line isn't blank or belongs to a block.
 * @param top of a syntax tree that reaches further than the state's own
 */
export function blankRunAt(state: EditorState, line: number, top = topNode(state)): BlankRun | undefined {
  if (!isBlankLine(state, line)) return
  const {from, to} = state.doc.line(line)
  if (unclosedFenceAtEnd(state, to, top) || continuesBlock(state, line)) return

  let start = top.resolve(to, from < to ? -1 : 1)
  if (start.name === "QuoteMark" && start.parent) start = start.parent
  const quoted = quoteAroundList(state, top, start, line)
  if (quoted) start = quoted.quote
  const around = surroundings(start)
  if (!around) return

  const neighbours = quoted?.items ?? neighboursAt(state, top, start, line)
  const {before, after} = neighbours
  const {first, last} = linesBetween(state, top, start, neighbours)
  if (first > line || last < line || !isBlankLine(state, first) || !isBlankLine(state, last)) return

  const inList = around.inList && !partsList(neighbours, last - first + 1)
  const keepAt = inList ? () => false : keepRule({first, last, before, after})
  return {first, last, before, after, keep: keepAt(line), keepAt, edge: !before || !after, inList}
}
