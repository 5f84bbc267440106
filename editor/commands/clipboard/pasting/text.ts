// Pasting text into a line: it keeps its formatting, or takes on that of the text around it.
import type {EditorState, TransactionSpec} from "@codemirror/state"
import type {Markup} from "../../inline-markup/pieces"
import {continuationPrefix} from "../../lists/items"
import type {Leaf} from "../../replace/leaves"
import {joinParts, partOf, type TextPart, withLineBreaks} from "../../replace/text"
import type {Slice} from "../slice"
import {inlineText} from "./inline-text"
import {withoutEdgeBreaks} from "./line-breaks"

/** The formatting that text without any takes on: that of the text which it replaces, or of what is on both sides. */
function lookAt(state: EditorState, leaf: Leaf): readonly Markup[] {
  const {from, to, empty} = state.selection.main
  if (!empty) return partOf(state, leaf, from, to).pieces[0]?.markup ?? []
  const before = partOf(state, leaf, leaf.from, from).pieces.at(-1)?.markup ?? []
  const after = partOf(state, leaf, to, leaf.to).pieces[0]?.markup ?? []
  return before.filter(one => after.some(other => other.from === one.from))
}

/** Puts text in the place of what is selected in a block. */
export function pasteInline(state: EditorState, leaf: Leaf, part: TextPart): TransactionSpec {
  const {from, to} = state.selection.main
  const isPlain = part.pieces.every(({markup}) => !markup.length)
  const before = partOf(state, leaf, leaf.from, from)
  const after = partOf(state, leaf, to, leaf.to)
  const look = isPlain ? lookAt(state, leaf) : []
  const isBesideFormat = [before.pieces.at(-1), after.pieces[0]].some(piece => piece?.markup.length)
  if (isPlain && !look.length && !isBesideFormat && part.source.trim())
    return state.replaceSelection(part.source)
  const pieces = isPlain ? part.pieces.map(piece => ({...piece, markup: look})) : part.pieces
  const {text, caret} = joinParts(state, before, {...part, pieces}, after)
  const selection = {anchor: leaf.from + caret}
  // What waits for its place around here goes by what has changed.
  if (text.startsWith(before.source) && text.endsWith(after.source)) {
    const insert = text.slice(before.source.length, text.length - after.source.length)
    return {changes: {from, to, insert}, selection}
  }
  return {changes: {from: leaf.from, to: leaf.to, insert: text}, selection}
}

/** Lines without the indentation of the first. */
const outdented = (text: string) => text.replace(RegExp(`^[ \\t]{0,${text.search(/\S|$/)}}`, "gm"), "")

/** A slice that is text within a block, for a place there; nothing when it has blocks of its own. */
export function inlineFor(state: EditorState, leaf: Leaf, {text, openEnd}: Slice): TextPart | undefined {
  const {from, to} = state.selection.main
  const isHeading = leaf.node?.name.startsWith("ATX") ?? false
  if ((openEnd ? text.replace(/\n$/, "") : text) !== withoutEdgeBreaks(text)) return
  // At the ends of a block, blanks and line breaks would not be text.
  const isFirst = !state.sliceDoc(leaf.from, from).trim()
  const isLast = isHeading || !state.sliceDoc(to, leaf.to).trim()
  const kept = isLast ? text.replace(/(?:\\| {2,})?\n$/, "") : text
  const part = inlineText(state, isFirst ? outdented(kept) : kept)
  return part && withLineBreaks(part, isHeading, continuationPrefix(state, from))
}
