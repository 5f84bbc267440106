import type {EditorState, Extension} from "@codemirror/state"
import {type Command, Decoration, EditorView, keymap} from "@codemirror/view"
import type {ReviewOperation} from "../../agent/proposals"
import {reviewField} from "../../agent/review-state"
import {nodeAt, type TextRange, topLevelBlock} from "../../syntax"
import {rawTextField} from "../../syntax/raw-text"
import {contextMarks} from "./context-marks"
import {ReviewChangeWidget, type ReviewHost} from "./review-card"

const original = Decoration.mark({class: "qz-ai-review-original"})

/** Blocks that the page draws as a whole: a part of their source says nothing by itself. */
const drawnBlocks = ["Table", "HTMLBlock", "FencedCode", "MathBlock"]

/** The drawn block around an edit that changes only a part of it. */
function drawnBlockAround(state: EditorState, {from, to}: TextRange): TextRange | undefined {
  const block = topLevelBlock(nodeAt(state, from, 1))
  const isPart = block.from <= from && to <= block.to && to - from < block.to - block.from
  return drawnBlocks.includes(block.name) && isPart ? block : undefined
}

function textsOf(state: EditorState, {from, to, before, insert}: ReviewOperation, block?: TextRange) {
  if (!block) return {before, after: insert}
  const text = state.field(rawTextField)
  return {
    before: text.slice(block.from, block.to),
    after: text.slice(block.from, from) + insert + text.slice(to, block.to),
  }
}

/** Marks what the assistant works on, and shows each of its proposed edits as a card above the line. */
export function proposalsExtension(host: ReviewHost): Extension {
  return [
    contextMarks,
    reviewField,
    EditorView.decorations.compute([reviewField], state => {
      const {operations = [], locale = ""} = state.field(reviewField) ?? {}
      const decorations = operations.flatMap((operation, index) => {
        const {id, from, to} = operation
        const block = drawnBlockAround(state, operation)
        const change = {id, index, total: operations.length, locale, ...textsOf(state, operation, block)}
        const card = Decoration.widget({widget: new ReviewChangeWidget(host, change), block: true, side: -1})
        const line = state.doc.lineAt(block?.from ?? from)
        return [card.range(line.from), ...(from < to ? [original.range(from, to)] : [])]
      })
      return Decoration.set(decorations, true)
    }),
    keymap.of([{key: "Alt-Enter", run: focusNextCard}]),
  ]
}

/** From the text to the first card behind the caret, or else the first of all. */
const focusNextCard: Command = view => {
  const {operations} = view.state.field(reviewField) ?? {}
  if (!operations?.length) return false
  const {head} = view.state.selection.main
  focusReviewCard(view, (operations.find(({to}) => to >= head) ?? operations[0]!).id)
  return true
}

/** Gives the keyboard to a card, if it is still there. */
export function focusReviewCard(view: EditorView, id: string) {
  const card = view.contentDOM.querySelector<HTMLElement>(`[data-review-id="${id}"]`)
  card?.scrollIntoView({block: "center"})
  card?.querySelector<HTMLElement>('[data-action="accept"]')?.focus({preventScroll: true})
}
