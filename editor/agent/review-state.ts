import {invertedEffects} from "@codemirror/commands"
import {type ChangeDesc, type EditorState, StateEffect, StateField, type Text} from "@codemirror/state"
import type {TextRange} from "../syntax"
import type {ReviewOperation} from "./proposals"

/** Proposed edits that wait for the user's decision, in the order of the text. */
export interface Review {
  operations: readonly ReviewOperation[]
  /** The language of the cards. */
  locale: string
}

export const setReview = StateEffect.define<Review | null>()

/** The ids of edits that the user has accepted or rejected. */
export const endEdits = StateEffect.define<readonly string[]>()

/** How many edits of a proposal a change of the text makes, or takes back. */
export const acceptEdits = StateEffect.define<{proposalId: string; count: number}>()

/** Tells undone changes of what they take back. */
export const acceptanceHistory = invertedEffects.of(({effects}) =>
  effects.flatMap(effect =>
    effect.is(acceptEdits) ? acceptEdits.of({...effect.value, count: -effect.value.count}) : [],
  ),
)

/** The proposed edits move along with the text. One goes when its own text has become another. */
export const reviewField = StateField.define<Review | null>({
  create: () => null,
  update(review, {changes, docChanged, effects, newDoc, startState}) {
    const effect = effects.findLast(effect => effect.is(setReview))
    if (effect) return effect.value
    if (!review) return null
    const ended = effects.flatMap(effect => (effect.is(endEdits) ? effect.value : []))
    if (!docChanged && !ended.length) return review
    const operations = review.operations
      .filter(({id}) => !ended.includes(id))
      .flatMap(operation => moveEdit(operation, changes, startState.doc, newDoc))
    return operations.length ? {...review, operations} : null
  },
})

export const reviewOf = (state: EditorState) => state.field(reviewField, false) ?? null

const isLineStart = (text: Text, position: number) => text.lineAt(position).from === position
const isLineEnd = (text: Text, position: number) => text.lineAt(position).to === position

/** Where an edit may stand after a change. A paragraph that is to come below another stays right behind that. */
function placesAfter({from, to, insert}: ReviewOperation, changes: ChangeDesc): TextRange[] {
  const [before, after] = [-1, 1].map(side => changes.mapPos(from, side))
  if (from < to) return [{from: after!, to: changes.mapPos(to, -1)}]
  const places = [before!, after!].map(position => ({from: position, to: position}))
  return /^[\r\n]/.test(insert) ? places : places.reverse()
}

/** An edit after a change of the text; none when it would no longer do there what it was made for. */
function moveEdit(operation: ReviewOperation, changes: ChangeDesc, old: Text, text: Text): ReviewOperation[] {
  const {from, to} = operation
  const own = old.sliceString(from, to)
  const [beginsLine, endsLine] = [isLineStart(old, from), isLineEnd(old, to)]
  const place = placesAfter(operation, changes).find(
    place =>
      place.from <= place.to &&
      text.sliceString(place.from, place.to) === own &&
      (!beginsLine || isLineStart(text, place.from)) &&
      (!endsLine || isLineEnd(text, place.to)),
  )
  return place ? [{...operation, ...place}] : []
}
