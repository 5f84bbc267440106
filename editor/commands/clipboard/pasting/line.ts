// Pasting a line that was copied without a selection.
import {lineContentStart, readItemLine} from "../../../syntax"
import {continuationPrefix} from "../../lists/items"
import type {Leaf} from "../../replace/leaves"
import {withLineBreaks} from "../../replace/text"
import {textAt} from "../../replace/text-at"
import type {Slice} from "../slice"
import {pasteBlocks} from "./blocks"
import {pasteElsewhere} from "./elsewhere"
import {inlineText} from "./inline-text"
import {withoutEdgeBreaks} from "./line-breaks"
import type {Steps} from "./steps"
import {pasteInline} from "./text"

/** Puts one of several lines in a block above a line of another, with its break. */
function pastePart(steps: Steps, leaf: Leaf, from: number, {text}: Slice) {
  steps.apply({selection: {anchor: from}})
  const {state} = steps
  const prefix = continuationPrefix(state, from)
  steps.apply(pasteInline(state, leaf, withLineBreaks(inlineText(state, text)!, false, prefix)))
  const [lineBreak] = /(?:\\| {2,})?\n$/.exec(text)!
  steps.apply({selection: {anchor: steps.state.selection.main.head - prefix.length - lineBreak.length}})
}

/** Puts a copied line above the block with the caret. Beside an item, text becomes one as well. */
export function pasteLine(steps: Steps, slice: Slice) {
  const {state} = steps
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  const start = lineContentStart(state, head)?.to ?? line.from
  const leaf = textAt(state, head)
  steps.apply({selection: {anchor: leaf?.from ?? start}})
  if (!leaf) return pasteElsewhere(steps, slice)
  const isPart = slice.openStart && !leaf.node?.name.startsWith("ATX")
  if (isPart) return pastePart(steps, leaf, Math.max(start, leaf.from), slice)
  const item = leaf.from >= line.from ? readItemLine(line.text) : undefined
  const isText = item && inlineText(state, slice.text) !== undefined
  const marker = isText ? item.marker + item.blanks + (item.box && "[ ] ") : ""
  const text = marker + (isText ? slice.text.trim() : slice.text)
  pasteBlocks(steps, leaf, {text: `${text}\n`, openStart: false, openEnd: false}, withoutEdgeBreaks(text))
}
