// A note as its reader sees it: blocks without blocks in them, one below the other.
import {syntaxTree} from "@codemirror/language"
import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  blankRunAt,
  cellsWithin,
  codeContextAt,
  enclosing,
  isRawBlock,
  isTextBlock,
  nodeAt,
  quotePrefix,
  rawLineStart,
  sourceRangeOf,
  type TableCells,
  type TextRange,
  tableAround,
} from "../../syntax"
import {textOf} from "../inline-markup/blocks"
import {continuationLineItem, furtherLineStart, isEmptyItemLine, listItemAt} from "../lists/items"

/** The cells of a table with text in them, row by row. In quotes and lists only Markdown's own tables are any. */
export function tableCells(state: EditorState, node: SyntaxNode): TableCells | undefined {
  const own = tableAround(state, node.from + 1)
  if (own || node.name !== "Table") return own
  const rows = [...node.getChildren("TableHeader"), ...node.getChildren("TableRow")]
  return {from: node.from, to: node.to, rows: rows.map(row => row.getChildren("TableCell"))}
}

/** A block, from where to where something can be selected in it: without marks, fences and what is before its lines. */
export interface Leaf extends TextRange {
  /**
   * - text: joins other text
   * - raw: lines of code, a formula, HTML or properties that show as source
   * - table: cells of text
   * - drawn: a picture, a rule or the card of properties, there as a whole or not at all
   */
  kind: "text" | "raw" | "table" | "drawn"
  /** Missing for a line without text that shows as a paragraph or an item. */
  node?: SyntaxNode
  /** The innermost node around it. */
  parent: SyntaxNode | null
  /** Its source, behind what quotes and lists put before its first line. */
  start: number
  end: number
}

/** The text of a cell where a table shows as it is written. */
export function cellAt(state: EditorState, position: number, side: -1 | 1): Leaf | undefined {
  const node = enclosing(state, position, side, "TableCell")
  if (!node) return
  const {from, to, parent} = node
  return {kind: "text", node, parent, from, to, start: from, end: to}
}

/** The position in a block that one in or around it stands for, behind what a quote or list puts before each line. */
export function positionIn(state: EditorState, leaf: Leaf, position: number) {
  const clamped = Math.max(leaf.from, Math.min(leaf.to, position))
  const line = state.doc.lineAt(clamped)
  if (line.from <= leaf.from && leaf.kind !== "raw") return clamped
  const start =
    leaf.kind === "raw" ? rawLineStart(state, leaf.node!, line) : furtherLineStart(state, leaf.parent, line)
  return Math.max(leaf.from, Math.min(leaf.to, Math.max(clamped, start)))
}

const otherBlocks = /^(?:Table|FrontMatter|HorizontalRule|LinkReference)$/

const isPicture = ({firstChild, from, to}: SyntaxNode) =>
  firstChild?.name === "Image" && firstChild.from === from && firstChild.to === to

function leafOf(state: EditorState, node: SyntaxNode): Leaf {
  const {from, to, name} = node
  const source = {node, parent: node.parent, start: from, end: to}
  if (name === "FrontMatter" && sourceRangeOf(state)) {
    const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)]
    return {kind: "raw", ...source, from: first.to + 1, to: Math.max(first.to + 1, last.from - 1)}
  }
  if (/^(?:HorizontalRule|FrontMatter)$/.test(name) || isPicture(node))
    return {kind: "drawn", ...source, from, to}
  if (isTextBlock(node)) {
    const text = textOf(state, node)
    if (text.from < text.to) return {kind: "text", ...source, ...text}
    // There is room for some behind the blanks that follow the mark.
    const end = state.doc.lineAt(to).to
    return {kind: "text", ...source, from: end, to: end, end}
  }
  const cells = tableCells(state, node)?.rows.flat()
  if (cells) return {kind: "table", ...source, from: cells[0]?.from ?? from, to: cells.at(-1)?.to ?? to}
  const code = name === "FencedCode" ? codeContextAt(state, from) : undefined
  if (code) return {kind: "raw", ...source, from: code.from, to: code.to}
  return {kind: "raw", ...source, from, to}
}

const isLeaf = (node: SyntaxNode) => isTextBlock(node) || isRawBlock(node) || otherBlocks.test(node.name)

/** The paragraph or item without text that a line shows as. */
function emptyBlockAt(state: EditorState, line: Line): Leaf | undefined {
  const isItem =
    (isEmptyItemLine(line) && listItemAt(state, line.to)) || continuationLineItem(state, line.number)
  if (!isItem && !blankRunAt(state, line.number)?.keep) return
  const from = isItem ? line.to : line.from + quotePrefix(line.text).length
  return {kind: "text", parent: nodeAt(state, from, -1), from, to: from, start: from, end: line.to}
}

/** The blocks that a range touches, in order. */
export function leavesWithin(state: EditorState, {from, to}: TextRange): Leaf[] {
  const leaves: Leaf[] = []
  syntaxTree(state).iterate({
    from,
    to,
    enter({node}) {
      if (!isLeaf(node)) return
      leaves.push(leafOf(state, node))
      return false
    },
  })
  // Lines without text are no blocks to the parser.
  const isOnLine = (line: Line) => leaves.some(({start}) => start >= line.from && start <= line.to)
  const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)]
  const above = isOnLine(first) ? undefined : emptyBlockAt(state, first)
  const below = first.number === last.number || isOnLine(last) ? undefined : emptyBlockAt(state, last)
  return [above, ...leaves, below].filter(leaf => leaf !== undefined)
}

/** The first block that begins at a position or behind it. */
function leafBelow(state: EditorState, position: number): Leaf | undefined {
  const cursor = syntaxTree(state).cursorAt(position, 1)
  // Behind the last child in front of the position: a long note isn't searched from its start.
  cursor.childAfter(position)
  do {
    if (cursor.from >= position && isLeaf(cursor.node)) return leafOf(state, cursor.node)
  } while (cursor.next())
}

function hasSelected(state: EditorState, leaf: Leaf, range: TextRange) {
  if (leaf.kind === "table") return cellsWithin(tableCells(state, leaf.node!)!, range).length > 0
  return Math.max(range.from, leaf.from) < Math.min(range.to, leaf.to)
}

/**
 * The blocks that a selection reaches. The last one may be one in front of whose text it ends: all above it is selected
 * then, with the end of its line.
 */
export function selectedLeaves(state: EditorState, {from, to}: TextRange) {
  const {doc} = state
  const leaves = leavesWithin(state, {from, to})
  // Where nothing is selected of a block that doesn't join others, the selection begins in the next one.
  const isSelected = (leaf: Leaf) => hasSelected(state, leaf, {from, to})
  const begins = leaves.findIndex(leaf => leaf.kind === "text" || isSelected(leaf))
  if (leaves.some(isSelected) || (leaves[0] && from > leaves[0].to)) leaves.splice(0, begins)
  const last = leaves.at(-1)
  if (last && to > doc.lineAt(last.end).to) {
    const next = leafBelow(state, to)
    const startsWhole = from <= leaves[0]!.from
    if (next && (startsWhole || to >= doc.lineAt(next.start).from)) leaves.push(next)
  }
  return leaves
}
