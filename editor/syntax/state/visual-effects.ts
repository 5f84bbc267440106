import {defineSignal} from "./signal"

/** Makes the visual mode build its decorations anew. */
export const refreshVisualEffect = defineSignal()
