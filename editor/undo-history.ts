import {history} from "@codemirror/commands"
import type {Extension} from "@codemirror/state"
import {lineSeparatorHistory} from "./syntax/raw-text"

/** Hours of writing can be taken back, with the file's own line breaks. */
export const undoHistory: Extension = [history({minDepth: 10_000}), lineSeparatorHistory]
