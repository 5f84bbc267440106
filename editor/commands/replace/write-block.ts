// What is left of a single block when a stretch of it is replaced.
import type {EditorState} from "@codemirror/state"
import {escapeTablePipes} from "../../markdown/tables/cell-source"
import {breakWidth, cellsWithin, codeContextAt, ownTextStart, type TextRange} from "../../syntax"
import type {Markup, Piece, ReadText} from "../inline-markup/pieces"
import {isFootnote} from "../inline-markup/restyle"
import {continuationPrefix} from "../lists/items"
import {cellAt, type Leaf, positionIn, tableCells} from "./leaves"
import {joinParts, partOf, plainPart} from "./text"

/** What a block becomes, and where in that the caret is. */
export interface Written {
  text: string
  caret: number
}

/** The lines of text that came from another block begin like those of the block that they have come to. */
function withLineStarts(state: EditorState, text: string, from: number, last: Leaf, above: number): string {
  const {doc} = state
  const first = doc.lineAt(from).number
  const count = doc.lineAt(last.to).number - first
  if (!count) return text
  const lines = text.split("\n")
  const prefix = continuationPrefix(state, above)
  for (let index = 1; index <= count; index++) {
    const line = doc.line(first + index)
    const width = ownTextStart(state, line.from) - line.from
    const place = lines.length - 1 - count + index
    lines[place] = prefix + lines[place]!.slice(width)
  }
  return lines.join("\n")
}

/** A position in a block. */
interface Place {
  leaf: Leaf
  at: number
}

/**
 * Where text was deleted, the caret stands outside of the formats and links beside it that have lost nothing, unless it
 * was at the end of one: who writes there goes on in it.
 */
function outsideKept(
  {selection: {main}}: EditorState,
  {text, caret}: Written,
  [before, after]: [Piece | undefined, Piece | undefined],
  deleted: TextRange,
): number {
  let position = caret
  let {from, to} = deleted
  for (const markup of before?.markup.toReversed() ?? []) {
    const wasIn = main.empty && main.head <= markup.innerTo
    if (markup.innerTo > from || wasIn || !text.startsWith(markup.close, position)) break
    position += markup.close.length
    from = Math.max(from, markup.to)
  }
  for (const markup of (before ? undefined : after)?.markup.toReversed() ?? []) {
    if (markup.innerFrom < to || !text.endsWith(markup.open, position)) break
    position -= markup.open.length
    to = Math.min(to, markup.from)
  }
  return position
}

/** The text of a block up to a place, and that of the same or another one from a place on, with new text between. */
export function writeText(state: EditorState, start: Place, end: Place, insert: string): Written {
  const [first, last] = [start.leaf, end.leaf]
  const to = end.at
  let from = start.at
  const after = partOf(state, last, to, last.to)
  // The mark of a line break goes with the break.
  const line = state.doc.lineAt(from)
  if (from < to && from === line.to && line.text.endsWith("\\")) from -= breakWidth(line.text)
  const before = partOf(state, first, first.from, from)
  const replaced = partOf(state, first, from, first === last ? to : first.to)
  // New text looks like the first letter that it replaces.
  const look = replaced.pieces[0] ?? before.pieces.at(-1)
  const read: ReadText = (from, to) => state.sliceDoc(from, to)
  const isAlone = (one: Markup) => first === last && replaced.pieces.every(({markup}) => markup.includes(one))
  // Footnotes, formulas and links to notes go with what they held, and other links with what stands behind them.
  const isGone = (one: Markup) =>
    one.from >= from &&
    (one.kind === "InlineMath" ||
      one.open === "[[" ||
      isFootnote(one, read) ||
      (one.kind === "Link" && !isAlone(one)))
  const markup = look?.markup.filter(one => !isGone(one)) ?? []
  const joined = joinParts(state, before, plainPart(insert, markup), after)
  const {text} = joined
  const caret = insert
    ? joined.caret
    : outsideKept(state, joined, [before.pieces.at(-1), after.pieces[0]], {from, to})
  if (first === last) return {text, caret}
  // A heading has no further lines.
  const isHeading = first.node?.name.startsWith("ATX")
  return {
    text: isHeading
      ? text.replace(/(?: {2,}|\\)?\n[ \t>]*/g, " ")
      : withLineStarts(state, text, to, last, first.from),
    caret,
  }
}

/** A block of lines that aren't Markdown, which keep what a quote or list puts before them. */
function writeRaw(state: EditorState, leaf: Leaf, from: number, to: number, insert: string): Written {
  const {prefix = "", bodyFrom = leaf.from} = codeContextAt(state, leaf.start) ?? {}
  const line = state.doc.lineAt(from)
  const rest = state.sliceDoc(to, leaf.to)
  // A blank line may lack what the others begin with.
  const isBlank = from === line.to && from >= bodyFrom && !/^(?:\n|$)/.test(insert + rest)
  const before = state.sliceDoc(leaf.from, from) + (isBlank ? prefix.slice(from - line.from) : "") + insert
  return {text: before + rest, caret: before.length}
}

/** The bar that an emptied cell at the edge of its row needs to remain one, where the row begins or ends without any. */
function edgeBar({doc}: EditorState, position: number, side: -1 | 1): string {
  const line = doc.lineAt(position)
  const beside = side < 0 ? doc.sliceString(line.from, position) : doc.sliceString(position, line.to)
  return /^[\s>]*$/.test(beside) ? "|" : ""
}

/** A table loses the selected text of its cells. New text goes into the first of them. */
function writeTable(state: EditorState, leaf: Leaf, from: number, to: number, insert: string): Written {
  const table = tableCells(state, leaf.node!)!
  const selected = cellsWithin(table, {from, to}).flat()
  // Between two cells new text goes to the end of the first one.
  const beside = table.rows.flat().findLast(cell => cell.to <= from) ?? {from, to: from}
  const cells = selected.length ? selected : [{from: beside.to, to: beside.to}]
  let text = ""
  let caret = 0
  let position = leaf.from
  const added = escapeTablePipes(insert.replaceAll("\n", "<br>"))
  for (const [index, cell] of cells.entries()) {
    const around = cellAt(state, cell.from, 1)
    if (around && (cell.from > around.from || cell.to < around.to)) {
      // Formatting that loses a part of its text keeps its marks.
      const rest = writeText(
        state,
        {leaf: around, at: cell.from},
        {leaf: around, at: cell.to},
        index ? "" : added,
      )
      text += state.sliceDoc(position, around.from)
      if (!index) caret = text.length + rest.caret
      text += rest.text
      position = around.to
      continue
    }
    text += state.sliceDoc(position, cell.from)
    const isEmptied =
      (index > 0 || !added) && table.rows.flat().some(({from, to}) => from === cell.from && to === cell.to)
    if (isEmptied) text += edgeBar(state, cell.from, -1)
    if (!index) caret = text.length + added.length
    text += (index ? "" : added) + (isEmptied ? edgeBar(state, cell.to, 1) : "")
    position = cell.to
  }
  return {text: text + state.sliceDoc(position, leaf.to), caret}
}

/** What is left of a block when a stretch of it is replaced. */
export function writeBlock(
  state: EditorState,
  leaf: Leaf,
  from: number,
  to: number,
  insert: string,
): Written {
  const [start, end] = [positionIn(state, leaf, from), positionIn(state, leaf, to)]
  if (leaf.kind === "text") return writeText(state, {leaf, at: start}, {leaf, at: end}, insert)
  return leaf.kind === "table"
    ? writeTable(state, leaf, start, end, insert)
    : writeRaw(state, leaf, start, end, insert)
}
