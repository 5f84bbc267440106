// Replacing a stretch of a note as its reader sees it: the letters in it go, the new ones come, and every other letter
// stays in the block and the formatting that it was in.
import type {ChangeSpec, EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  codeContextAt,
  continuedPrefix,
  enclosing,
  isBlankQuoteLine,
  isListItem,
  listContinuationIndent,
  quotePrefix,
  sourceRangeOf,
  type TextRange,
  textLineBeside,
} from "../../syntax"
import {edgeBlock} from "../deletion/neighbours"
import {partOfHiddenSource} from "../inline-markup/hidden-source"
import {smallestChange} from "../inline-markup/render"
import {withWholeDrawn} from "../inline-markup/selection"
import {markersEnd} from "../lists/markers-end"
import {itemNumber} from "../lists/numbering"
import {type Leaf, leavesWithin, positionIn, selectedLeaves} from "./leaves"
import {containersFrom, settleRest} from "./rest"
import {withoutAlertHead} from "./text-at"
import {type Written, writeBlock, writeText} from "./write-block"

export interface Replacement {
  changes: ChangeSpec[]
  /** In the changed text. */
  caret: number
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
  const rest = behindStart(state, last, writeBlock(state, last, last.from, end, insert), text)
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
  const above = writeBlock(state, first, from, first.to, insert)
  const {text, place, gap, isSibling} = lineStartOf(state, last, first.end, first)
  const below = behindStart(state, last, writeBlock(state, last, last.from, to, ""), text)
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
  // The head of an alert is no text.
  const behind = withoutAlertHead(state, last)
  const below = start.at > first.from ? withLeadingBlanks(state, behind, to) : behind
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
  const {text, caret} = writeBlock(state, block, range.from, range.to, insert)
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
  const {text, caret} = writeBlock(state, first, range.from, first.to, insert)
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
