// Replacing a stretch of a note as its reader sees it: the letters in it go, the new ones come, and every other letter
// stays in the block and the formatting that it was in.
import type {ChangeSpec, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {escapeTablePipes} from "../../markdown/tables/cell-source"
import {
  breakWidth,
  cellsWithin,
  codeContextAt,
  continuedPrefix,
  enclosing,
  isBlankQuoteLine,
  isListItem,
  listContinuationIndent,
  ownTextStart,
  quotePrefix,
  sourceRangeOf,
  type TextRange,
  textLineBeside,
} from "../../syntax"
import {edgeBlock} from "../deletion/neighbours"
import {partOfHiddenSource} from "../inline-markup/hidden-source"
import type {Markup, Piece, ReadText} from "../inline-markup/pieces"
import {smallestChange} from "../inline-markup/render"
import {isFootnote} from "../inline-markup/restyle"
import {withWholeDrawn} from "../inline-markup/selection"
import {continuationPrefix} from "../lists/items"
import {markersEnd} from "../lists/markers-end"
import {itemNumber} from "../lists/numbering"
import {cellAt, type Leaf, leavesWithin, positionIn, selectedLeaves, tableCells} from "./leaves"
import {containersFrom, settleRest} from "./rest"
import {joinParts, partOf, plainPart} from "./text"

/** What a block becomes, and where in that the caret is. */
interface Written {
  text: string
  caret: number
}

export interface Replacement {
  changes: ChangeSpec[]
  /** In the changed text. */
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
function writeText(state: EditorState, start: Place, end: Place, insert: string): Written {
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
function write(state: EditorState, leaf: Leaf, from: number, to: number, insert: string): Written {
  const [start, end] = [positionIn(state, leaf, from), positionIn(state, leaf, to)]
  if (leaf.kind === "text") return writeText(state, {leaf, at: start}, {leaf, at: end}, insert)
  return leaf.kind === "table"
    ? writeTable(state, leaf, start, end, insert)
    : writeRaw(state, leaf, start, end, insert)
}

/** Blocks that keep to themselves go as a whole when all of them is selected and more. */
const isWhole = (leaf: Leaf, {from, to}: TextRange, isAlone: boolean) =>
  leaf.kind !== "text" &&
  ((from <= leaf.start && to >= leaf.end) || (!isAlone && from <= leaf.from && to >= leaf.to))

/** The line breaks, with blank lines between them, in front of a line. */
function gapAbove({doc}: EditorState, number: number): string {
  const line = doc.line(number)
  return doc.sliceString(textLineBeside(doc, line, -1)?.to ?? 0, line.from)
}

/** What an item's line begins with once it follows the one above a position: it counts on from there. */
function numbered(state: EditorState, item: SyntaxNode, start: number, text: string): string {
  const next = item.parent!.getChildren("ListItem").find(({from}) => from >= start)
  const [own, first] = [itemNumber(state, item), next && itemNumber(state, next)]
  if (!own || !first) return text
  const at = item.from - state.doc.lineAt(item.from).from
  return text.slice(0, at) + first.digits + text.slice(at + own.digits.length)
}

/**
 * The beginning of the line to which a block comes when everything from a position on up to it is deleted: the item
 * that it stands in begins with it then.
 */
function lineStartOf(state: EditorState, leaf: Leaf, start: number, above: Leaf) {
  const {doc} = state
  const top = containersFrom(leaf.parent, above.end).at(-1) ?? leaf.node
  const item = containersFrom(leaf.parent, start).findLast(isListItem)
  const line = doc.lineAt(item?.from ?? leaf.start)
  const content = item && edgeBlock(item, 1)
  const movesUp = content && doc.lineAt(content.from).number < doc.lineAt(leaf.start).number
  const place = movesUp ? content.from : undefined
  const inside = item && movesUp ? (listContinuationIndent(state, item)?.length ?? 0) : 0
  const around = movesUp ? doc.sliceString(doc.lineAt(leaf.start).from + inside, leaf.start) : ""
  // A quote within the item comes along.
  const text =
    doc.sliceString(line.from, place ?? leaf.start) +
    (around.includes(">") ? continuedPrefix(around).trimStart() : "")
  return {
    text: item ? numbered(state, item, start, text) : text,
    /** Where that is, if the block moves up. */
    place,
    gap: gapAbove(state, doc.lineAt(top?.from ?? leaf.start).number),
    isSibling: isListItem(top),
  }
}

/** At least one blank line. */
const apart = (gap: string, prefix: string) =>
  gap.indexOf("\n") === gap.lastIndexOf("\n") ? `\n${quotePrefix(prefix).trimEnd()}\n` : gap

function replacement(
  state: EditorState,
  {from, to, insert, caret}: {from: number; to: number; insert: string; caret: number},
  further: ChangeSpec[] = [],
): Replacement {
  const change = smallestChange(from, state.sliceDoc(from, to), insert)
  return {changes: change ? [change, ...further] : further, caret: from + caret}
}

/** What is left of a block, behind the beginning of another line. The lines of code keep to that. */
function behindStart(state: EditorState, leaf: Leaf, {text, caret}: Written, start: string) {
  const old = leaf.kind === "raw" ? codeContextAt(state, leaf.start)?.prefix : undefined
  const moved = (lines: string) =>
    start + (old === undefined ? lines : lines.replaceAll(`\n${old}`, `\n${continuedPrefix(start)}`))
  const first = state.sliceDoc(leaf.start, leaf.from)
  const to = old === undefined ? leaf.to : leaf.end
  return {
    text: moved(first + text + state.sliceDoc(leaf.to, to)),
    caret: moved(first + text.slice(0, caret)).length,
    to,
  }
}

/** Deletes whole blocks with their lines, and the beginning of the one behind them, which stays what it is. */
function deleteLines(state: EditorState, first: Leaf, last: Leaf, end: number, insert = ""): Replacement {
  const {doc} = state
  const line = doc.lineAt(first.start)
  const {text, place, gap, isSibling} = lineStartOf(state, last, line.from, first)
  const needsGap =
    !isSibling &&
    place === undefined &&
    line.number > 1 &&
    !isBlankQuoteLine(doc.line(line.number - 1).text) &&
    last.node !== undefined
  const from = needsGap ? line.from - 1 : line.from
  const rest = behindStart(state, last, write(state, last, last.from, end, insert), text)
  const head = needsGap ? apart(gap, text) : ""
  const further = place === undefined ? [] : settleRest(state, last, place, true)
  return replacement(
    state,
    {from, to: rest.to, insert: head + rest.text, caret: head.length + rest.caret},
    further,
  )
}

/** Two blocks that don't join lose what is selected of them, and what is between them goes. */
function cutBoth(
  state: EditorState,
  first: Leaf,
  last: Leaf,
  {from, to}: TextRange,
  insert: string,
): Replacement {
  const above = write(state, first, from, first.to, insert)
  const {text, place, gap, isSibling} = lineStartOf(state, last, first.end, first)
  const below = behindStart(state, last, write(state, last, last.from, to, ""), text)
  const {doc} = state
  const isNext = doc.lineAt(first.end).number + 1 === doc.lineAt(last.start).number
  const between = state.sliceDoc(first.to, first.end) + (isSibling || isNext ? gap : apart(gap, text))
  const further = place === undefined ? [] : settleRest(state, last, place, true)
  return replacement(
    state,
    {from: first.from, to: below.to, insert: above.text + between + below.text, caret: above.caret},
    further,
  )
}

/** A block with the blanks in front of its text, from a position on: behind other text they are blanks between words. */
function withLeadingBlanks(state: EditorState, leaf: Leaf, position: number): Leaf {
  const line = state.doc.lineAt(leaf.from)
  const from = Math.max(position, line.from + markersEnd(state, line))
  return from < leaf.from && !state.sliceDoc(from, leaf.from).trim() ? {...leaf, from} : leaf
}

/** The text that is left of two blocks becomes one, in the first of them. */
function join(
  state: EditorState,
  first: Leaf,
  last: Leaf,
  {from, to}: TextRange,
  insert: string,
): Replacement {
  const start = {leaf: first, at: positionIn(state, first, from)}
  const below = start.at > first.from ? withLeadingBlanks(state, last, to) : last
  const end = {leaf: below, at: positionIn(state, below, to)}
  const {text, caret} = writeText(state, start, end, insert)
  const further = settleRest(state, last, first.from)
  return replacement(state, {from: first.from, to: last.to, insert: text, caret}, further)
}

/** Makes one block of the text that ends at a position and the text that begins at a later one. */
export function joinTexts(state: EditorState, range: TextRange): Replacement | undefined {
  const texts = leavesWithin(state, range).filter(({kind}) => kind === "text")
  const [first, last] = [texts[0], texts.at(-1)]
  if (first && last && first !== last) return join(state, first, last, range, "")
}

const asItStands = ({from, to}: TextRange, insert: string): Replacement => ({
  changes: [{from, to, insert}],
  caret: from + insert.length,
})

/** In a table or picture there is no place for the caret: an empty line stays for it above. */
const takesCaret = ({kind}: Leaf) => kind === "text" || kind === "raw"

/** Whether a range is source that shows as such: of code and properties all but the lines that hold them together. */
function isSource(state: EditorState, {from, to}: TextRange) {
  const source = sourceRangeOf(state)
  if (!source || from < source.from || to > source.to) return false
  const node = enclosing(state, Math.min(source.from + 1, state.doc.length), -1, "FencedCode", "FrontMatter")
  const info = node?.getChild("CodeInfo")
  return !node || (info != null && from >= info.from && to <= info.to)
}

/** Replaces a stretch of a single block. */
function replaceWithin(state: EditorState, block: Leaf, range: TextRange, insert: string): Replacement {
  if (isWhole(block, range, true))
    return replacement(state, {from: block.start, to: block.end, insert, caret: insert.length})
  if (block.kind === "drawn") return asItStands(range, insert)
  const {text, caret} = write(state, block, range.from, range.to, insert)
  return replacement(state, {from: block.from, to: block.to, insert: text, caret})
}

/** Replaces all from within one block to within a later one. */
function replaceAcross(
  state: EditorState,
  first: Leaf,
  last: Leaf,
  range: TextRange,
  insert: string,
): Replacement {
  const firstGoes = isWhole(first, range, false)
  const lastGoes = isWhole(last, range, false) || (last.kind === "text" && range.to >= last.to)
  if (range.from <= first.from && !insert && !lastGoes && takesCaret(last))
    return deleteLines(state, first, last, range.to)
  if (first.kind === "text" && last.kind === "text") return join(state, first, last, range, insert)
  if (!lastGoes)
    return firstGoes && first.kind !== "raw"
      ? deleteLines(state, first, last, range.to, insert)
      : cutBoth(state, first, last, range, insert)

  const further = settleRest(state, last, first.start)
  if (firstGoes && !insert)
    return replacement(state, {from: first.start, to: last.end, insert: "", caret: 0}, further)
  const {text, caret} = write(state, first, range.from, first.to, insert)
  const end = state.sliceDoc(first.to, first.end)
  return replacement(state, {from: first.from, to: last.end, insert: text + end, caret}, further)
}

/** What replaces a stretch of text in the visual mode by other text, which has no line breaks. */
export function replaceText(state: EditorState, selected: TextRange, insert = ""): Replacement {
  const range = withWholeDrawn(state, selected)
  if (isSource(state, range) || (range.from === 0 && range.to === state.doc.length))
    return asItStands(range, insert)
  const hidden = partOfHiddenSource(state, range)
  if (hidden) return asItStands(hidden, insert)
  const leaves = selectedLeaves(state, range)
  const [first, next] = leaves
  if (!first) return asItStands(range, insert)

  // Behind what is drawn, the selection begins in the next block.
  if (first.kind === "drawn" && next && range.from >= first.to)
    return replaceText(state, {from: next.start, to: Math.max(next.start, range.to)}, insert)

  let last = leaves.at(-1)!
  if (first !== last && range.to <= last.from && !(range.to >= last.end && last.kind === "drawn")) {
    // The selection ends where the next block begins.
    const isEmpty = first.from === first.to
    const startsWhole = range.from <= first.from
    if (startsWhole && !insert && takesCaret(last) && (isEmpty || range.from < first.to))
      return deleteLines(state, first, last, last.from)
    const isBreak = leaves.length === 2 && range.from >= first.to
    const joins = first.kind === "text" && last.kind === "text" && (!insert || isBreak)
    if (!joins) last = leaves.at(-2)!
  }
  return first === last
    ? replaceWithin(state, first, range, insert)
    : replaceAcross(state, first, last, range, insert)
}
