import {type EditorState, StateEffect, StateField} from "@codemirror/state"
import type {TextRange} from "../syntax"
import type {TableCell} from "./captures"

/** The stretch of the text that the assistant works on; an empty one is an insertion point. */
interface ContextRange extends TextRange {
  /** Set when it is only these cells of a table. */
  cells?: readonly TableCell[]
}

export const setAiContextRange = StateEffect.define<ContextRange | null>()

/** An insertion point follows the text; a stretch that may have changed is none any more. */
export const aiContextField = StateField.define<ContextRange | null>({
  create: () => null,
  update(range, {changes, docChanged, effects}) {
    const effect = effects.findLast(effect => effect.is(setAiContextRange))
    if (effect) return effect.value
    if (!range || !docChanged) return range
    if (range.from !== range.to) return null
    const at = changes.mapPos(range.from, 1)
    return {from: at, to: at}
  },
})

export const contextRangeOf = (state: EditorState) => state.field(aiContextField, false) ?? null
