/*
 * Turns front matter at the start of a text into one token holding its body.
 */
import type {StateBlock} from "markdown-it"
import {frontMatterRange} from "../front-matter/range"

/** The YAML between "---" lines that a document may begin with. */
export function frontMatter(state: StateBlock, line: number, _endLine: number, silent: boolean): boolean {
  // Further down, or inside a list or quote, "---" is left to later rules.
  if (line !== 0 || state.level !== 0 || silent) return false
  const range = frontMatterRange(state.src)
  if (!range) return false
  state.line = range.endLine
  const token = state.push("front_matter", "", 0)
  token.map = [0, state.line]
  token.content = state.src.slice(range.bodyFrom, range.bodyTo)
  return true
}
