import {StateEffect, StateField} from "@codemirror/state"

export const setCompositionStart = StateEffect.define<number | null>()

/** Where an input method began to compose in an empty block of code. */
export const compositionStartField = StateField.define<number | null>({
  create: () => null,
  update(value, {changes, effects}) {
    let start = value === null ? null : changes.mapPos(value, -1)
    for (const effect of effects) if (effect.is(setCompositionStart)) start = effect.value
    return start
  },
})
