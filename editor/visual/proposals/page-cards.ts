import type {EditorState} from "@codemirror/state"
import type {ReviewOperation} from "../../agent/proposals"
import {nodeAt, outward, type TextRange} from "../../syntax"
import {rawTextField} from "../../syntax/raw-text"
import {foldAt} from "../folding/fold-state"
import type {CardContent} from "./cards"

/** Blocks that the page draws as a whole: no card fits into them, and a part of their source says nothing by itself. */
const drawnBlocks = ["FrontMatter", "Table", "HTMLBlock", "FencedCode"]

const drawnBlockAt = (state: EditorState, position: number, side: -1 | 1) =>
  [...outward(nodeAt(state, position, side))].find(({name}) => drawnBlocks.includes(name))

/** The drawn block around an edit that changes only a part of it. */
function drawnBlockAround(state: EditorState, {from, to}: TextRange) {
  const block = drawnBlockAt(state, from, 1)
  return block && to <= block.to && to - from < block.to - block.from ? block : undefined
}

/** What a card shows around an edit in a drawn block: all of it, but of a table only its head and the changed rows. */
function surroundings(state: EditorState, {from, to}: TextRange, block: TextRange & {name: string}) {
  const text = state.field(rawTextField)
  const {doc} = state
  const first = doc.lineAt(block.from).number
  const row = doc.lineAt(from).number
  // The head is the line of names with the one that rules it off.
  if (block.name !== "Table" || row < first + 2) return {head: "", start: block.from, end: block.to}
  return {
    head: text.slice(block.from, doc.line(first + 2).from),
    start: doc.line(row).from,
    end: Math.min(block.to, doc.lineAt(to).to),
  }
}

/** Where a card for a position can be seen: above whatever is folded around it. */
function aboveFolds(state: EditorState, position: number): number {
  const fold = foldAt(state, position)
  return fold?.from ? aboveFolds(state, fold.from - 1) : position
}

/** What sets an inserted text apart from its neighbours says nothing on a card. */
const withoutEdges = (text: string) => text.replace(/^[\r\n]+|[\r\n]+$/g, "")

/** An edit on the page: its card stands above the block that it changes, and shows what can be read by itself. */
export function pageCard(state: EditorState, operation: ReviewOperation): CardContent {
  const {from, to, before, insert} = operation
  const block = drawnBlockAround(state, operation)
  // A text may also be inserted right behind one.
  const at = aboveFolds(state, (block ?? drawnBlockAt(state, from, -1))?.from ?? from)
  if (!block) return {before, after: withoutEdges(insert), at, isBelow: false}
  const text = state.field(rawTextField)
  const {head, start, end} = surroundings(state, operation, block)
  return {
    before: head + text.slice(start, end),
    after: head + text.slice(start, from) + insert + text.slice(to, end),
    at,
    isBelow: false,
  }
}
