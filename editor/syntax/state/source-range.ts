import {type EditorState, StateEffect, StateField, type Transaction} from "@codemirror/state"
import type {TextRange} from "../nodes"

/** Shows a range of the visual mode as Markdown source while the selection touches it; null shows all rendered. */
export const setSourceRange = StateEffect.define<TextRange | null>({
  // Beside changes that follow others, the framework maps effects through an empty change of the former length.
  map: (range, changes) =>
    !range || changes.empty ? range : {from: changes.mapPos(range.from, -1), to: changes.mapPos(range.to, 1)},
})

export const sourceRangeField = StateField.define<TextRange | null>({
  create: () => null,
  update(value, {changes, docChanged, effects, newSelection, selection}) {
    let range = value
    if (docChanged && range) range = {from: changes.mapPos(range.from, -1), to: changes.mapPos(range.to, -1)}
    for (const effect of effects) if (effect.is(setSourceRange)) range = effect.value
    if (!range || !(docChanged || selection)) return range
    const {from, to} = newSelection.main
    return from < range.to && to >= range.from ? range : null
  },
})

/** The block that the visual mode shows as source because the user asked for it. */
export const sourceRangeOf = (state: EditorState) => state.field(sourceRangeField, false) ?? null

/** For filters: the range in which a transaction that changes no text puts the selection. */
export function sourceRangeIn({startState, effects}: Transaction) {
  let range = sourceRangeOf(startState)
  for (const effect of effects) if (effect.is(setSourceRange)) range = effect.value
  return range
}
