import type {StateBlock} from "markdown-it"
import type {Tokenizer} from "../tokens"
import {standardBlockRule} from "./built-in"
import {lineStart, lineText} from "./line"

/** Whether a line, from its first non-blank character, is nothing but "#" marks: text, not an empty heading. */
export const isHashOnlyLine = (line: string) => /^#{1,6}[ \t]*$/.test(line)

const standardHeading = standardBlockRule("heading")

const heading = (state: StateBlock, line: number, endLine: number, silent: boolean) =>
  lineStart(state, line) === "#" &&
  !isHashOnlyLine(lineText(state, line)) &&
  standardHeading(state, line, endLine, silent)

/** Makes lines of bare "#" marks text. */
export function rejectHashOnlyHeadings(md: Tokenizer) {
  md.block.ruler.at("heading", heading, {alt: ["paragraph", "reference", "blockquote"]})
}
