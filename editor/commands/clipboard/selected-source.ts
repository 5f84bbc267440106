import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  cellsWithin,
  closingFence,
  isListItem,
  listContinuationIndent,
  mathFencesToDollars,
  outward,
  quoteAround,
  type TextRange,
} from "../../syntax"
import {continuationPrefix} from "../lists/items"
import {type Leaf, selectedLeaves, tableCells} from "../replace/leaves"
import {joinParts, partOf, plainPart} from "../replace/text"

/** A part of a note as Markdown that stands for itself. */
export interface Slice {
  text: string
  /** The first block was begun above, or the last one goes on below: pasted, they join the text that is there. */
  openStart: boolean
  openEnd: boolean
}

const nothing = plainPart("", [])

const clamp = (position: number, {from, to}: TextRange) => Math.max(from, Math.min(to, position))

/** The selected text of a table's cells: half a table would be none. */
const cellTexts = (state: EditorState, leaf: Leaf, range: TextRange) =>
  cellsWithin(tableCells(state, leaf.node!)!, range)
    .map(row => row.map(cell => state.sliceDoc(cell.from, cell.to)).join("\t"))
    .join("\n")

/** A part of a block's text with the marks of its formatting closed. */
function sourceOf(state: EditorState, leaf: Leaf, from: number, to: number): string {
  if (leaf.kind === "table" && (from > leaf.from || to < leaf.to)) return cellTexts(state, leaf, {from, to})
  if (leaf.kind !== "text") return state.sliceDoc(from, to)
  // The mark of a line break is nothing without the next line.
  const isBreak = from < to && state.sliceDoc(to - 1, to + 1) === "\\\n"
  return joinParts(state, nothing, partOf(state, leaf, from, isBreak ? to - 1 : to), nothing).text
}

const isAround = (node: SyntaxNode) => node.name === "Blockquote" || isListItem(node)

/** What the lines of two blocks begin with because of the quotes and items that hold both and begin above them. */
function sharedPrefix(state: EditorState, first: Leaf, last: Leaf): string {
  const line = state.doc.lineAt(first.start)
  for (const node of outward(first.parent)) {
    if (!isAround(node) || node.to < last.start || node.from >= line.from) continue
    const from = state.doc.lineAt(node.from)
    return isListItem(node) ? (listContinuationIndent(state, node) ?? "") : quoteAround(from.text)
  }
  const quotes = [...outward(first.parent)].filter(({name, to}) => name === "Blockquote" && to >= last.start)
  return quotes.length ? quoteAround(line.text) : ""
}

/** Lines without what they all begin with. */
const withoutPrefix = (text: string, prefix: string) =>
  text
    .split("\n")
    .map(line => {
      let width = 0
      while (width < prefix.length && line[width] === prefix[width]) width++
      return line.slice(width)
    })
    .join("\n")

/**
 * The selected part of a note: formatting and code that it begins or ends in are closed. Whole blocks come with the ends
 * of their lines.
 */
export function selectedSlice(state: EditorState): Slice {
  const {doc, selection} = state
  const {main} = selection
  const leaves = selectedLeaves(state, main)
  const [first, last] = [leaves[0], leaves.at(-1)]
  if (!first || !last || (main.from === 0 && main.to === doc.length))
    return {text: mathFencesToDollars(state, main.from, main.to), openStart: false, openEnd: false}
  const line = doc.lineAt(first.start)
  if (first === last) {
    // An item that is selected to the end of its line comes with its marker.
    const isItem = isListItem(first.parent) && first.parent.from >= line.from && first.kind === "text"
    if (isItem && main.from <= first.from && main.to >= line.to) {
      const text = mathFencesToDollars(state, line.from, Math.min(main.to, first.end))
      return {text, openStart: false, openEnd: true}
    }
    const prefix = continuationPrefix(state, first.from)
    // Code that is drawn is selected with its fences, and properties with the lines around them.
    const isWhole = first.from > first.start && main.from <= first.start && main.to >= first.end
    if (first.kind === "raw" && isWhole) {
      const text = mathFencesToDollars(state, first.start, first.end)
      return {text: withoutPrefix(text, prefix), openStart: false, openEnd: false}
    }
    const text = sourceOf(state, first, clamp(main.from, first), clamp(main.to, first))
    return {text: withoutPrefix(text, prefix), openStart: true, openEnd: true}
  }

  const openStart = main.from > first.from
  // Without the end of a line, text that is cut joins what follows: that has to come along to part them again.
  const openEnd = main.to > last.from || (openStart && first.kind === "text" && last.kind === "text")
  const isPart = (leaf: Leaf) => leaf.kind === "table" && (main.from > leaf.from || main.to < leaf.to)
  let text = isPart(first) ? "" : state.sliceDoc(line.from, first.from)
  text += openStart
    ? sourceOf(state, first, clamp(main.from, first), first.to)
    : mathFencesToDollars(state, first.from, first.to)
  const start = isPart(first) ? first.end : first.to
  if (openEnd) {
    text += mathFencesToDollars(state, start, isPart(last) ? last.start : last.from)
    text += sourceOf(state, last, last.from, clamp(main.to, last))
    if (last.kind === "raw" && last.node && closingFence(last.node)) text += state.sliceDoc(last.to, last.end)
  } else text += mathFencesToDollars(state, start, doc.lineAt(last.start).from)
  return {text: withoutPrefix(text, sharedPrefix(state, first, last)), openStart, openEnd}
}
