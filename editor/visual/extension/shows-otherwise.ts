import type {EditorState} from "@codemirror/state"
import {isComposing, isDragging, sourceRangeOf} from "../../syntax"

/**
 * Whether the same text may show otherwise after a step: another block shows as source, or an input method or the
 * pointer has let go of what was kept as it was.
 */
export const showsOtherwise = (before: EditorState, after: EditorState) =>
  sourceRangeOf(before) !== sourceRangeOf(after) || isComposing(before) || isDragging(before)
