import {completionStatus, selectedCompletionIndex} from "@codemirror/autocomplete"
import type {EditorState} from "@codemirror/state"

export const isCompleting = (state: EditorState) => completionStatus(state) === "active"

/** Whether Enter takes a completion; in code it breaks the line until the user has chosen one. */
export const hasChosenCompletion = (state: EditorState) =>
  isCompleting(state) && (selectedCompletionIndex(state) ?? -1) >= 0
