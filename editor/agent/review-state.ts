import {type ChangeDesc, type EditorState, StateEffect, StateField} from "@codemirror/state"
import type {ReviewOperation} from "./proposals"

/** Proposed edits that wait for the user's decision, in the order of the text. */
export interface Review {
  operations: readonly ReviewOperation[]
  /** The language of the cards. */
  locale: string
}

export const setReview = StateEffect.define<Review | null>()

/** Any change of the text ends a review, but for those that bring the remaining edits along. */
export const reviewField = StateField.define<Review | null>({
  create: () => null,
  update(review, {effects, docChanged}) {
    const effect = effects.findLast(effect => effect.is(setReview))
    if (effect) return effect.value
    return docChanged ? null : review
  },
})

export const reviewOf = (state: EditorState) => state.field(reviewField, false) ?? null

/** Where the edits stand after others were made. */
export const mapOperations = (operations: readonly ReviewOperation[], changes: ChangeDesc) =>
  operations.map(operation => {
    const from = changes.mapPos(operation.from, 1)
    return {...operation, from, to: Math.max(from, changes.mapPos(operation.to, -1))}
  })
