import type {StateBlock} from "markdown-it"

/** The text of a line from its first non-blank character. */
export const lineText = (state: StateBlock, line: number) =>
  state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]!)

/** The first non-blank character of a line. */
export const lineStart = (state: StateBlock, line: number) =>
  state.src[state.bMarks[line]! + state.tShift[line]!]
