import {StateEffect} from "@codemirror/state"
import {defineSignal} from "./signal"

/** Makes the visual mode build its decorations anew. */
export const refreshVisualEffect = defineSignal()

/** The range that the visual mode shows as Markdown source wherever the caret is. */
export const setSourceRange = StateEffect.define<{from: number; to: number}>({
  map: ({from, to}, changes) => ({from: changes.mapPos(from, -1), to: changes.mapPos(to, 1)}),
})
