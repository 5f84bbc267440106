import {language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  enclosing,
  isBlankQuoteLine,
  isFootnoteText,
  isList,
  isListItem,
  lastContentChild,
  nodeAt,
  outward,
  quotePrefix,
  readItemLine,
  type TextRange,
  tableAround,
} from "../../../syntax"
import {splitPointAt} from "../../inline-markup/split"
import {continuationPrefix, listItemAt} from "../../lists/items"
import {itemNumber} from "../../lists/numbering"
import {gapBelow} from "../../paragraph-gaps"
import {type Leaf, leavesWithin, tableCells} from "../../replace/leaves"
import {joinTexts} from "../../replace/replace"
import {partOf} from "../../replace/text"
import {Steps} from "../../steps"
import type {Slice} from "../slice"
import {besideMarker, makeRoomForItems, withMarkersOf} from "./items"
import {withPrefix} from "./line-breaks"

/** Markdown that is pasted as blocks. */
interface Blocks {
  text: string
  first: SyntaxNode | null
  last: SyntaxNode | null
  /** Begins with text, which can go on in a line. */
  isText: boolean
  /** Blanks in front of the text that it begins with. */
  lead: string
  /** The texts at its ends become one with those around them. */
  joinsStart: boolean
  joinsEnd: boolean
}

/** The block of text that they come to, with the caret in it. */
interface Place {
  leaf: Leaf
  isInItem: boolean
  /** Whether there is text on either side of the caret. */
  hasBefore: boolean
  hasAfter: boolean
  /** What the lines of the blocks get in front. */
  prefix: string
  /** What stands behind that in front of the text, if it begins an item. */
  marker: string
  /** A blank line between two blocks there. */
  gap: string
  /** What keeps the block below apart, where that stands right below. */
  end: string
  /** How far an item that is parted there counts on. */
  counted?: number
}

/** Whether items that are pasted where a block of text is come into its item, between that and others there. */
function isWithinItem(state: EditorState, leaf: Leaf, isBehind: boolean) {
  const item = listItemAt(state, leaf.from)
  if (!item) return false
  const last = lastContentChild(item)
  return isBehind ? last !== null && last.from > leaf.end : state.doc.lineAt(item.from).to < leaf.from
}

/** What the lines of a slice get in front where a block of text is: one that begins in a quote or item is laid beside it. */
function prefixFor(state: EditorState, leaf: Leaf, source: string, isBehind: boolean): string {
  const [first] = source.split("\n", 1) as [string]
  const inside = continuationPrefix(state, leaf.from)
  // Items in a quote come as that to a place without one.
  const pasted = quotePrefix(first) && !quotePrefix(inside) ? undefined : readItemLine(first)
  if (pasted && isWithinItem(state, leaf, isBehind)) return inside
  const item = pasted && listItemAt(state, leaf.from)
  const around = item ? (readItemLine(state.doc.lineAt(item.from).text)?.lead ?? inside) : inside
  const own = pasted?.lead ?? quotePrefix(first)
  return own && around.endsWith(own) ? around.slice(0, -own.length) : around
}

function placeFor(state: EditorState, leaf: Leaf, source: string): Place {
  const {head} = state.selection.main
  const hasText = (from: number, to: number) => partOf(state, leaf, from, to).pieces.length > 0
  const [hasBefore, hasAfter] = [hasText(leaf.from, head), hasText(head, leaf.to)]
  const prefix = prefixFor(state, leaf, source, hasBefore && !hasAfter)
  // A quote goes on in the one around it.
  const between = /^\s*>/.test(source) ? continuationPrefix(state, leaf.from) : prefix
  const line = state.doc.lineAt(leaf.start)
  const isFootnote = leaf.node !== undefined && isFootnoteText(state, leaf.node)
  return {
    leaf,
    isInItem: listItemAt(state, leaf.from) !== undefined,
    hasBefore,
    hasAfter,
    prefix,
    // There is only one footnote of a name.
    marker: isFootnote ? "" : state.sliceDoc(line.from + prefix.length, leaf.start),
    gap: `\n${between.trimEnd()}\n${prefix}`,
    end: leaf.node ? gapBelow(state, leaf.node) : "",
  }
}

/** What parts a block from text beside it. */
const breakFor = ({isInItem, prefix, gap}: Place, block: SyntaxNode | null) =>
  isList(block) && isInItem ? `\n${prefix}` : gap

/** Right below text in its item, a list that doesn't begin to count would be text as well. */
const breakAbove = (place: Place, {text, first}: Blocks) =>
  !place.marker && /^(?!1\D)\d/.test(text) ? place.gap : breakFor(place, first)

/** Only items need no blank line above them. */
const breakBelow = (place: Place, {last}: Blocks) => (place.marker ? breakFor(place, last) : place.gap)

/** No caret can stand behind those. */
const isDrawn = (block: SyntaxNode | null) => /^(?:Table|HTMLBlock|HorizontalRule)$/.test(block?.name ?? "")

/** Makes one block of the texts at both ends of a range. The caret stays where it is in them. */
function join(steps: Steps, range: TextRange, caret: number) {
  const joined = joinTexts(steps.state, range)
  if (!joined) return
  const changes = steps.state.changes(joined.changes)
  steps.apply({changes, selection: {anchor: changes.mapPos(caret, -1)}})
}

/** Right below text, a list that doesn't begin to count is none: a blank line sets it apart. */
function keepItem(steps: Steps, start: number, prefix: string) {
  const {state} = steps
  const isItem = [...outward(nodeAt(state, start, 1))].some(node => isListItem(node) && node.from === start)
  if (!isItem) steps.apply({changes: {from: state.doc.lineAt(start).from, insert: `${prefix.trimEnd()}\n`}})
}

/** Tables and HTML reach down to a blank line: they would take in what stands right below them. */
function endWithBlank(steps: Steps, prefix: string) {
  const {doc, selection} = steps.state
  const {to, number} = doc.lineAt(selection.main.head)
  if (number === doc.lines || isBlankQuoteLine(doc.line(number + 1).text)) return
  steps.apply({changes: {from: to, insert: `\n${prefix.trimEnd()}`}, selection})
}

/** In quotes and lists a table shows as it is written: one writes on in its last cell, as behind its last bar nothing shows. */
function goIntoLastCell(steps: Steps) {
  const {state} = steps
  const {head} = state.selection.main
  const table = enclosing(state, head, -1, "Table")
  const cell = table && !tableAround(state, table.from + 1) && tableCells(state, table)?.rows.flat().at(-1)
  if (cell && cell.to < head) steps.apply({selection: {anchor: cell.to}})
}

/** Behind a task's box there is only text: the blocks get an item of their own above it. */
function pasteItemAbove(steps: Steps, {leaf, prefix}: Place, {text}: Blocks) {
  const {doc} = steps.state
  const line = doc.lineAt(leaf.start)
  const marker = /\S+\s+$/.exec(doc.sliceString(line.from, line.from + prefix.length))!
  const from = line.from + marker.index
  const insert = `${marker[0]}${withPrefix(text, prefix)}`
  const lead = doc.sliceString(line.from, from)
  steps.apply({changes: {from, insert: `${insert}\n${lead}`}, selection: {anchor: from + insert.length}})
}

/** The blocks go above the one at whose beginning the caret is, or in the place of an empty one. */
function pasteAbove(steps: Steps, place: Place, blocks: Blocks) {
  const {leaf, prefix, hasAfter} = place
  const {text, isText, first, last, joinsEnd} = blocks
  const lineStart = steps.state.doc.lineAt(leaf.start).from + prefix.length
  const isTask = leaf.node?.name === "Task" && lineStart === leaf.start
  if (isTask && !isText && hasAfter) return pasteItemAbove(steps, place, blocks)
  // Text of a task begins behind its box.
  const start = isTask && isText ? leaf.from : lineStart
  const isBehindMark = start > steps.state.doc.lineAt(start).from
  const body = withPrefix(isBehindMark ? besideMarker(text, first) : text, prefix)
  const end = start + body.length
  if (hasAfter) {
    const below = breakBelow(place, blocks)
    const next = end + below.length + leaf.from - start
    const selection = {anchor: isDrawn(last) ? next : end}
    steps.apply({changes: {from: start, insert: body + below}, selection})
    if (joinsEnd) join(steps, {from: end, to: next}, end)
  } else
    steps.apply({changes: {from: start, to: leaf.to, insert: body + place.end}, selection: {anchor: end}})
  if (isList(first)) keepItem(steps, start, prefix)
}

const onlyBlanks = (text: string) => (/^[ \t]*$/.test(text) ? text : "")

/** The blocks go where the caret is: what is behind it comes below them. */
function pasteAtCaret(steps: Steps, place: Place, blocks: Blocks) {
  const {leaf, prefix, hasBefore, hasAfter, counted = 0} = place
  const {text, last, isText, joinsStart, joinsEnd} = blocks
  const {doc, selection} = steps.state
  const edge = hasBefore ? leaf.to : leaf.from
  const caret = selection.main.head
  const isParted = hasBefore && hasAfter
  const split = isParted ? splitPointAt(steps.state, caret) : {from: edge, to: edge, close: "", open: ""}
  // At the beginning of a line, text that joins the block stays in that line.
  const isLineStart = joinsStart && doc.sliceString(split.from, split.to).includes("\n")
  if (isLineStart) split.from = Math.min(caret, split.to)
  // Blanks beside the caret stay beside the text that joins them.
  const lead = (joinsStart ? onlyBlanks(doc.sliceString(split.from, caret)) : "") + blocks.lead
  const behind = hasAfter ? /^[ \t]*/.exec(doc.sliceString(split.to, leaf.to))![0] : ""
  const trail = joinsEnd ? onlyBlanks(doc.sliceString(caret, split.to)) + behind : ""
  const opening = hasBefore
    ? split.close + lead + (isLineStart && isText ? "" : breakAbove(place, blocks))
    : ""
  // Beside the item that it is put in, what follows becomes an item of its own.
  const marker = place.marker.replace(/^\d+/, number => String(Number(number) + counted))
  const box = marker && leaf.node?.name === "Task" ? "[ ] " : ""
  const closing = hasAfter ? breakBelow(place, blocks) + marker + box + split.open : place.end
  const body = withPrefix(text, prefix) + trail
  const start = split.from + opening.length
  const end = start + body.length
  steps.apply({
    changes: {from: split.from, to: split.to + behind.length, insert: opening + body + closing},
    selection: {anchor: hasAfter && isDrawn(last) ? end + closing.length : end},
  })
  if (hasAfter && joinsEnd) join(steps, {from: end, to: end + closing.length}, end - trail.length)
  if (!hasBefore || !joinsStart || (isLineStart && isText)) return
  const {to} = steps.state.doc.lineAt(start)
  const pasted = leavesWithin(steps.state, {from: start, to}).find(({kind}) => kind === "text")
  const from = split.from + split.close.length + lead.length
  if (pasted) join(steps, {from, to: pasted.from}, steps.state.selection.main.head)
}

/** Puts items beside others of their kind, which count on behind them. */
function pasteItems(steps: Steps, place: Place, blocks: Blocks, item: SyntaxNode) {
  const {state} = steps
  const {hasBefore, hasAfter} = place
  const {text, first, joinsStart, joinsEnd} = blocks
  const start = itemNumber(state, item)?.value ?? 0
  const isBehind = hasBefore && !joinsStart
  const own = withMarkersOf(state, item, first!, text, start + Number(isBehind))
  if (own === undefined) return paste(steps, place, blocks)
  const count = first!.getChildren("ListItem").length
  // One takes the place of an empty item, or joins the text of the one that is there.
  const isJoined = hasBefore ? joinsStart : !hasAfter || joinsEnd
  const isParted = hasBefore && hasAfter && !joinsEnd
  const added = count - Number(isJoined) + Number(isParted)
  const numbers = makeRoomForItems(state, item, added, !hasBefore && !isJoined)
  const pasted = new Steps(state)
  paste(pasted, {...place, counted: added}, {...blocks, text: own})
  steps.apply({changes: pasted.changes, selection: pasted.state.selection})
  steps.apply({changes: numbers.map(pasted.changes)})
}

function paste(steps: Steps, place: Place, blocks: Blocks) {
  const isAtCaret =
    place.hasBefore || (blocks.isText && blocks.joinsEnd && !(place.isInItem && isList(blocks.last)))
  if (isAtCaret) pasteAtCaret(steps, place, blocks)
  else pasteAbove(steps, place, blocks)
}

/** A heading has a single line: a paragraph that joins it becomes one. */
const inOneLine = (text: string, paragraph: SyntaxNode) =>
  text.slice(0, paragraph.to).replace(/(?: {2,}|\\)?\n[ \t]*/g, " ") + text.slice(paragraph.to)

/** Pastes Markdown, without the line breaks at its ends, where there is text on both sides of it or none. */
export function pasteBlocks(steps: Steps, leaf: Leaf, slice: Slice, text: string) {
  const {state} = steps
  const {firstChild: first, lastChild: last} = state.facet(language)!.parser.parse(text).topNode
  const isText = first?.name === "Paragraph"
  const source = isText && leaf.node?.name.startsWith("ATX") ? inOneLine(text, first) : text
  // Line breaks at an end part it from the text there.
  const joinsStart = (slice.openStart || isText) && slice.text.startsWith(text)
  const blanks = isText ? /^[ \t]*/.exec(source)![0] : ""
  const blocks: Blocks = {
    text: source.slice(blanks.length),
    first,
    last,
    isText,
    lead: blanks || (slice.hasBlank && joinsStart ? " " : ""),
    joinsStart,
    joinsEnd: (slice.openEnd || last?.name === "Paragraph") && slice.text.endsWith(text),
  }
  const place = placeFor(state, leaf, text)
  // The text of an item would leave its list with a paragraph below pasted ones.
  if (place.isInItem && isList(first) && !isList(last)) blocks.joinsEnd = false
  const item = isList(first) ? listItemAt(state, leaf.from) : undefined
  const isBeside = item && state.doc.lineAt(item.from).from + place.prefix.length === item.from
  if (isBeside) pasteItems(steps, place, blocks, item)
  else paste(steps, place, blocks)
  if (place.hasAfter || !/^(?:Table|HTMLBlock)$/.test(last?.name ?? "")) return
  endWithBlank(steps, place.prefix)
  goIntoLastCell(steps)
}
