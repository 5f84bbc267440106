import type {StateInline} from "markdown-it"
import type {Token, Tokenizer} from "../tokens"
import {standardBlockRule, standardInlineRule} from "./built-in"

/** How many blanks a line of text begins with, as its paragraph or the break before it knows. */
export const lineIndent = ({meta}: Token) => Number(meta?.indent ?? 0)

const paragraph = standardBlockRule("paragraph")
const lineBreak = standardInlineRule("newline")

/** Tabs reach to the next fourth column. */
const width = (blanks: string) =>
  Array.from(blanks).reduce((column, blank) => column + (blank === "\t" ? 4 - (column % 4) : 1), 0)

function measureBreak(state: StateInline, silent: boolean): boolean {
  const start = state.pos + 1
  if (!lineBreak(state, silent)) return false
  if (!silent && state.pos > start)
    state.tokens.at(-1)!.meta = {indent: width(state.src.slice(start, state.pos))}
  return true
}

/** Keeps how far the lines of paragraphs stand in, which HTML doesn't show by itself. */
export function lineIndents({block, inline}: Tokenizer) {
  block.ruler.at("paragraph", (state, line, endLine, silent) => {
    const indent = state.sCount[line]! - state.blkIndent
    if (!paragraph(state, line, endLine, silent)) return false
    if (indent > 0) state.tokens.at(-3)!.meta = {indent}
    return true
  })
  inline.ruler.at("newline", measureBreak)
}
