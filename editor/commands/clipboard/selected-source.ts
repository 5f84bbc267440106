import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  cellsWithin,
  closestBlockquote,
  closingFence,
  isListItem,
  lastContentChild,
  listContinuationIndent,
  mathFencesToDollars,
  outward,
  quoteAround,
  readItemLine,
  type TextRange,
} from "../../syntax"
import {partOfHiddenSource} from "../inline-markup/hidden-source"
import {withWholeDrawn} from "../inline-markup/selection"
import {continuationPrefix} from "../lists/items"
import {cellAt, type Leaf, positionIn, selectedLeaves, tableCells} from "../replace/leaves"
import {joinParts, partOf, plainPart} from "../replace/text"
import {textAt, withoutAlertHead} from "../replace/text-at"
import type {Slice} from "./slice"

const nothing = plainPart("", [])

/** The selected text of a table's cells: half a table would be none. */
function cellTexts(state: EditorState, leaf: Leaf, range: TextRange) {
  const rows = cellsWithin(tableCells(state, leaf.node!)!, range)
  const textOf = ({from, to}: TextRange) => {
    const cell = cellAt(state, from, 1)
    return cell ? sourceOf(state, cell, from, to) : state.sliceDoc(from, to)
  }
  return rows
    .map(row => row.map(textOf).filter(Boolean).join("\t"))
    .filter(Boolean)
    .join("\n")
}

/** A part of a block's text with the marks of its formatting closed. */
function sourceOf(state: EditorState, leaf: Leaf, from: number, to: number): string {
  if (leaf.kind === "table" && (from > leaf.from || to < leaf.to)) return cellTexts(state, leaf, {from, to})
  if (leaf.kind !== "text") return state.sliceDoc(from, to)
  // The mark of a line break is nothing without the next line.
  const isBreak = from < to && state.sliceDoc(to - 1, to + 1) === "\\\n"
  const part = partOf(state, leaf, from, isBreak ? to - 1 : to)
  const text = part.pieces.map(piece => part.source.slice(piece.from, piece.to)).join("")
  return /^\\?\s*\n\s*$/.test(text) ? "\n" : joinParts(state, nothing, part, nothing).text
}

const isAround = (node: SyntaxNode) => node.name === "Blockquote" || isListItem(node)

/** The outermost quote of which all text is selected. */
function wholeQuote(state: EditorState, first: Leaf, last: Leaf): SyntaxNode | undefined {
  const {from, to} = state.selection.main
  const line = state.doc.lineAt(first.start)
  if (from > first.from) return
  const end = to >= last.to ? last.end : to
  return [...outward(first.parent)].findLast(
    node =>
      node.name === "Blockquote" &&
      node.from >= line.from &&
      lastContentChild(node)!.to <= end &&
      /^[\s>]*$/.test(state.sliceDoc(line.from, node.from)),
  )
}

/**
 * What a line of a selection begins with because of the quotes and items that begin above the selection: pasted, its
 * blocks stand for themselves. A quote that holds more than the selection goes as well.
 */
function prefixesAround(state: EditorState, first: Leaf, last: Leaf): (line: number) => string {
  const {doc} = state
  const start = doc.lineAt(first.start)
  const around = [...outward(first.parent)].filter(isAround)
  const above = around.filter(({from}) => from < start.from)
  const isQuoted = around.some(({name, to}) => name === "Blockquote" && to >= last.start)
  const whole = wholeQuote(state, first, last)
  const quotes = quoteAround(whole ? start.text.slice(0, whole.from - start.from) : start.text)
  return index => {
    const {from} = doc.line(Math.min(doc.lines, start.number + index))
    const node = above.find(({to}) => to >= from)
    if (!node) return isQuoted ? quotes : ""
    if (!isListItem(node)) return quoteAround(doc.lineAt(node.from).text)
    const indent = listContinuationIndent(state, node) ?? ""
    // A quote can stand in the item.
    return isQuoted && quotes.startsWith(indent) ? quotes : indent
  }
}

/** Lines without what they begin with. */
const withoutPrefixes = (text: string, prefixOf: (line: number) => string) =>
  text
    .split("\n")
    .map((line, index) => {
      const prefix = prefixOf(index)
      let width = 0
      while (width < prefix.length && line[width] === prefix[width]) width++
      return line.slice(width)
    })
    .join("\n")

/** The selected source as it stands. */
const plainSlice = (state: EditorState): Slice => ({
  text: mathFencesToDollars(state, state.selection.main.from, state.selection.main.to),
  openStart: false,
  openEnd: false,
})

/** The selected part of a single block. */
function sliceWithin(state: EditorState, block: Leaf): Slice {
  const {main} = state.selection
  const line = state.doc.lineAt(block.start)
  // An item that is selected to the end of its line comes with its marker, and so does a whole quote.
  const isItem = isListItem(block.parent) && block.parent.from >= line.from
  if (
    block.kind === "text" &&
    (isItem || wholeQuote(state, block, block)) &&
    main.from <= block.from &&
    main.to >= line.to
  ) {
    const text =
      state.sliceDoc(line.from, block.from) +
      sourceOf(state, block, block.from, positionIn(state, block, main.to))
    return {
      text: withoutPrefixes(text, prefixesAround(state, block, block)),
      openStart: false,
      openEnd: main.to < block.to,
      isBlockText: main.from === block.from && main.to <= block.to,
    }
  }
  const prefix = continuationPrefix(state, block.from)
  // Code that is drawn is selected with its fences, properties with the lines around them, a heading with its mark.
  const hasMarks =
    (block.from > block.start && block.node?.name !== "Paragraph") || block.node?.name === "FrontMatter"
  const isHeading = block.node?.name.startsWith("ATX") ?? false
  const isWhole = hasMarks && main.from <= (isHeading ? block.from : block.start) && main.to >= block.end
  // A part of an alert's text comes without its head.
  const part = withoutAlertHead(state, block)
  const text = isWhole
    ? mathFencesToDollars(state, block.start, block.end)
    : sourceOf(state, part, positionIn(state, part, main.from), positionIn(state, part, main.to))
  return {
    // The first line begins behind it.
    text: withoutPrefixes(text, line => (line ? prefix : "")),
    openStart: !isWhole,
    openEnd: !isWhole,
    isBlockText: isWhole && isHeading && main.from > block.start,
  }
}

/** The selected part of several blocks. */
function sliceAcross(state: EditorState, first: Leaf, last: Leaf): Slice {
  const {doc, selection} = state
  const {main} = selection
  const line = doc.lineAt(first.start)
  const openStart = main.from > first.from
  const isQuote = (wholeQuote(state, first, last)?.to ?? 0) >= last.to
  const hasPart =
    last.kind === "text" ? partOf(state, last, last.from, main.to).pieces.length > 0 : main.to > last.from
  // Whole items stay ones.
  const openEnd = hasPart && !isQuote && (openStart || !isListItem(last.parent) || main.to < last.to)
  const isPart = (leaf: Leaf) => leaf.kind === "table" && (main.from > leaf.from || main.to < leaf.to)
  let text = isPart(first) ? "" : state.sliceDoc(line.from, first.from)
  const part = openStart
    ? sourceOf(state, first, positionIn(state, first, main.from), first.to)
    : mathFencesToDollars(state, first.from, first.to)
  // Blanks behind a marker would ask more indentation of the item's further lines.
  const hasBlank = openStart && text !== "" && /^[ \t]/.test(part)
  text += text && first.kind === "text" ? part.trimStart() : part
  // Right below text, an item with a number other than 1 would be text as well.
  const next = doc.line(Math.min(doc.lines, doc.lineAt(first.end).number + 1))
  const isTorn =
    first.kind === "text" && !readItemLine(line.text) && /^\d/.test(readItemLine(next.text)?.marker ?? "")
  const gap = isTorn ? text.split("\n").length : Number.POSITIVE_INFINITY
  if (isTorn) text += "\n"
  const start = isPart(first) ? first.end : first.to
  if (hasPart) {
    text += mathFencesToDollars(state, start, isPart(last) ? last.start : last.from)
    text += sourceOf(state, last, last.from, positionIn(state, last, main.to))
    const isClosed = last.kind === "table" ? !isPart(last) : last.node && closingFence(last.node)
    if (last.kind !== "text" && isClosed) text += state.sliceDoc(last.to, last.end)
  } else text += mathFencesToDollars(state, start, doc.lineAt(last.start).from)
  const prefixOf = prefixesAround(state, first, last)
  text = withoutPrefixes(text, index => prefixOf(index < gap ? index : index - 1))
  return {text, openStart, openEnd, hasBlank}
}

/**
 * The selected part of a note: formatting and code that it begins or ends in are closed. Whole blocks come with the ends
 * of their lines.
 */
export function selectedSlice(state: EditorState): Slice {
  const {doc, selection} = state
  const {main} = selection
  const whole = withWholeDrawn(state, main)
  if (whole.from < main.from || whole.to > main.to)
    return selectedSlice(state.update({selection: {anchor: whole.from, head: whole.to}, filter: false}).state)
  const hidden = partOfHiddenSource(state, main)
  if (hidden) return {text: state.sliceDoc(hidden.from, hidden.to), openStart: true, openEnd: true}
  const leaves = selectedLeaves(state, main)
  const [first, second] = leaves
  const last = leaves.at(-1)
  if (!first || !last) return plainSlice(state)
  // Of a block that ends where the selection begins, the end of its line is all that is selected.
  if (second && main.from === first.to && first.from < first.to) {
    const next = {anchor: doc.lineAt(second.start).from, head: main.to}
    const rest = selectedSlice(state.update({selection: next, filter: false}).state)
    return {...rest, text: `\n${rest.text}`}
  }
  if (main.from === 0 && main.to === doc.length) return plainSlice(state)
  // The label of an alert is drawn above its text: it comes with all of that and more.
  const quote = closestBlockquote(first.parent)
  const text = quote && main.to > quote.to ? textAt(state, main.from) : undefined
  if (text?.from === main.from && first.from < main.from) {
    const whole = {anchor: first.from, head: main.to}
    return selectedSlice(state.update({selection: whole, filter: false}).state)
  }
  return first === last ? sliceWithin(state, first) : sliceAcross(state, first, last)
}
