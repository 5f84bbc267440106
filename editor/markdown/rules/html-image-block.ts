import type {StateBlock} from "markdown-it"
import {isStandaloneHtmlImage} from "../html-tags"
import type {Tokenizer} from "../tokens"
import {lineStart, lineText} from "./line"

/** A line that is one HTML element with a picture: a block of its own, also right below a paragraph's line. */
function image(state: StateBlock, line: number, _endLine: number, silent: boolean): boolean {
  if (lineStart(state, line) !== "<" || !state.md.options.html) return false
  if (state.sCount[line]! - state.blkIndent >= 4 || !isStandaloneHtmlImage(lineText(state, line)))
    return false
  if (silent) return true
  state.line = line + 1
  const token = state.push("html_block", "", 0)
  token.map = [line, state.line]
  token.content = state.getLines(line, state.line, state.blkIndent, true)
  return true
}

export function htmlImageBlocks(md: Tokenizer) {
  md.block.ruler.before("html_block", "qz_html_image_block", image, {
    alt: ["paragraph", "reference", "blockquote"],
  })
}
