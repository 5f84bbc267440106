import {EditorState, type Extension, type Range} from "@codemirror/state"
import {type Command, Decoration, EditorView, keymap, WidgetType} from "@codemirror/view"
import type {ReviewOperation} from "../../agent/proposals"
import {acceptanceHistory, reviewField} from "../../agent/review-state"
import {blockFoldFacet} from "../folding/fold-state"
import {contextMarks} from "./context-marks"
import {ReviewChangeWidget, type ReviewHost} from "./review-card"
import {goToCard} from "./reviews"

const original = Decoration.mark({class: "qz-ai-review-original"})

/** Shows where a text would be inserted. */
class InsertionMark extends WidgetType {
  constructor(private readonly isBetweenLines: boolean) {
    super()
  }

  override eq({isBetweenLines}: InsertionMark) {
    return isBetweenLines === this.isBetweenLines
  }

  toDOM() {
    const mark = document.createElement(this.isBetweenLines ? "div" : "span")
    mark.className = "qz-ai-review-insertion"
    mark.ariaHidden = "true"
    return mark
  }
}

/** What marks the place of an edit in the text. */
function placeOf({doc}: EditorState, {from, to, insert}: ReviewOperation): Range<Decoration> {
  if (from < to) return original.range(from, to)
  const line = doc.lineAt(from)
  const isBelow = from === line.to && /^[\r\n]/.test(insert)
  const isAbove = from === line.from && /[\r\n]$/.test(insert)
  // An empty line is a place by itself.
  const isBetweenLines = line.length > 0 && (isBelow || isAbove)
  const side = isBelow || !isBetweenLines ? 1 : -1
  return Decoration.widget({widget: new InsertionMark(isBetweenLines), block: isBetweenLines, side}).range(
    from,
  )
}

/** What a card shows of an edit, and where it stands: above or below the line at a position. */
export interface CardContent {
  before: string
  after: string
  at: number
  isBelow: boolean
}

/** Marks what the assistant works on, and shows each of its proposed edits as a card between the lines. */
export function proposalCards(
  host: ReviewHost,
  contentOf: (state: EditorState, operation: ReviewOperation) => CardContent,
): Extension {
  return [
    contextMarks,
    reviewField,
    acceptanceHistory,
    EditorView.decorations.compute([reviewField, EditorState.readOnly, blockFoldFacet], state => {
      const {operations = [], locale = ""} = state.field(reviewField) ?? {}
      const decorations = operations.flatMap((operation, index) => {
        const {id} = operation
        const {before, after, at, isBelow} = contentOf(state, operation)
        const change = {id, index, total: operations.length, locale, before, after}
        const widget = new ReviewChangeWidget(host, change)
        const line = state.doc.lineAt(at)
        const card = Decoration.widget({widget, block: true, side: isBelow ? 1 : -1})
        return [card.range(isBelow ? line.to : line.from), placeOf(state, operation)]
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
  const next = operations.find(({to}) => to >= head) ?? operations[0]!
  goToCard(view, next, accept => accept.focus({preventScroll: true}))
  return true
}
