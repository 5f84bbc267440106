import {escapeTablePipes} from "../../../markdown/tables/cell-source"
import {containerPrefixLength} from "../../../syntax"
import {lineStartBelow, missingGaps} from "../../empty-line"
import {continuationPrefix} from "../../lists/items"
import {cellAt, leavesWithin} from "../../replace/leaves"
import type {Steps} from "../../steps"
import type {Slice} from "../slice"
import {pasteBlocks} from "./blocks"
import {inlineText} from "./inline-text"
import {withoutEdgeBreaks, withPrefix} from "./line-breaks"
import {pasteInline} from "./text"

/** Markdown as a single line, without the marks of blocks. */
const lineOf = (text: string) =>
  text
    .split("\n")
    .map(line =>
      line
        .slice(containerPrefixLength(line))
        .replace(/^#{1,6} |\\$/g, "")
        .trim(),
    )
    .filter(Boolean)
    .join(" ")

/** In quotes and lists a table shows as it is written: its cells take text. */
function pasteIntoCell(steps: Steps, text: string) {
  const {state} = steps
  const {main} = state.selection
  const line = escapeTablePipes(lineOf(text))
  const cell = cellAt(state, main.from, main.empty ? -1 : 1)
  const part = inlineText(state, line)
  steps.apply(
    cell && part && main.to <= cell.to ? pasteInline(state, cell, part) : state.replaceSelection(line),
  )
}

/** Where there is no text to join: beside blocks of another kind, or in source that shows as it is written. */
export function pasteElsewhere(steps: Steps, {text}: Slice) {
  const {state} = steps
  const {main} = state.selection
  const [leaf] = leavesWithin(state, main)
  const blocks = withoutEdgeBreaks(text)
  if (leaf && main.empty && (main.head <= leaf.start || main.head >= leaf.end)) {
    const whole = {...leaf, from: leaf.start, to: leaf.end}
    return pasteBlocks(steps, whole, {text: blocks, openStart: false, openEnd: false}, blocks)
  }
  if (leaf?.kind === "table") return pasteIntoCell(steps, text)
  const {from, to} = main
  const {above, below} = missingGaps(state, from) ?? {above: "", below: ""}
  const start = lineStartBelow(state, from, above)
  const insert = start.text + withPrefix(blocks, continuationPrefix(state, from))
  steps.apply({
    changes: {from: start.from, to, insert: insert + below},
    selection: {anchor: start.from + insert.length},
  })
}
