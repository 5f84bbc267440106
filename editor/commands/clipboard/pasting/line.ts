// Pasting a line that was copied without a selection.
import {language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {type ItemLine, isList, ownTextStart, readItemLine} from "../../../syntax"
import {formattableFrom} from "../../inline-markup/blocks"
import {continuationPrefix} from "../../lists/items"
import type {Leaf} from "../../replace/leaves"
import {withLineBreaks} from "../../replace/text"
import {textAt} from "../../replace/text-at"
import type {Steps} from "../../steps"
import type {Slice} from "../slice"
import {pasteBlocks} from "./blocks"
import {pasteElsewhere} from "./elsewhere"
import {inlineText, withoutMark} from "./inline-text"
import {besideMarker} from "./items"
import {withoutEdgeBreaks, withPrefix} from "./line-breaks"
import {inlineFor, pasteInline} from "./text"

/** Puts one of several lines in a block above a line of another, with its break. */
function pastePart(steps: Steps, leaf: Leaf, from: number, {text}: Slice) {
  steps.apply({selection: {anchor: from}})
  const {state} = steps
  const prefix = continuationPrefix(state, from)
  steps.apply(pasteInline(state, leaf, withLineBreaks(inlineText(state, text)!, false, prefix)))
  const [lineBreak] = /(?:\\| {2,})?\n$/.exec(text)!
  steps.apply({selection: {anchor: steps.state.selection.main.head - prefix.length - lineBreak.length}})
}

/** What a copied line becomes beside an item: one of its kind. Only text has a task's box. */
function asItem(state: EditorState, {marker, blanks, box}: ItemLine, source: string): string {
  const item = readItemLine(source)
  const content = item && !source.includes("\n") ? source.slice(item.contentStart) : source
  const {firstChild: block} = state.facet(language)!.parser.parse(content).topNode
  if (isList(block)) return source
  const start = marker + blanks
  return inlineText(state, content) !== undefined
    ? start + (item?.box || (box && "[ ] ")) + content.trim()
    : start + withPrefix(besideMarker(content, block), " ".repeat(start.length))
}

/** The text of an alert below the line of its head, above which nothing belongs to it. */
function belowAlertHead(state: EditorState, leaf: Leaf): Leaf {
  if (!leaf.node || formattableFrom(state, leaf.node, leaf) === leaf.from) return leaf
  const next = state.doc.lineAt(leaf.from).to + 1
  const from = next < leaf.to ? ownTextStart(state, next) : leaf.to
  return {...leaf, from, start: from}
}

/** Puts a copied line above the block with the caret. */
export function pasteLine(steps: Steps, slice: Slice) {
  const {state} = steps
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  const start = ownTextStart(state, head)
  const block = textAt(state, head)
  const leaf = block && belowAlertHead(state, block)
  steps.apply({selection: {anchor: leaf?.from ?? start}})
  // The mark of a line break is nothing without the next line.
  const text = withoutEdgeBreaks(slice.openStart ? slice.text.replace(/(?:\\| {2,})\n$/, "") : slice.text)
  if (!leaf) return pasteElsewhere(steps, {...slice, text})
  // Below a head that stands alone.
  if (leaf.from === leaf.to && block.from < leaf.from)
    return pasteBlocks(steps, block, {text: `\n${text}\n`, openStart: false, openEnd: false}, text)
  // An empty heading or footnote takes the text.
  const isEmpty = leaf.start < leaf.from && leaf.from === leaf.to && leaf.node?.name !== "Task"
  const words = {...withoutMark({...slice, text, isBlockText: true}), openEnd: true}
  const inline = isEmpty ? inlineFor(steps.state, leaf, words) : undefined
  if (inline) return steps.apply(pasteInline(steps.state, leaf, inline))
  const isPart = slice.openStart && !leaf.node?.name.startsWith("ATX")
  if (isPart) return pastePart(steps, leaf, Math.max(start, leaf.from), slice)
  const item = leaf.from >= line.from ? readItemLine(line.text) : undefined
  const source = item ? asItem(state, item, text) : text
  pasteBlocks(steps, leaf, {text: `${source}\n`, openStart: false, openEnd: false}, source)
}
