import type {StateBlock, StateInline} from "markdown-it"
import {opensMath} from "../math/fence"
import {inlineMathEnd} from "../math/inline"
import type {Tokenizer} from "../tokens"
import {lineText} from "./line"

function inlineMath(state: StateInline, silent: boolean): boolean {
  const {src: text, pos, posMax} = state
  const end = inlineMathEnd(text, pos, posMax)
  if (!end) return false
  if (!silent) state.push("qz_math_inline", "span", 0).content = text.slice(pos + 1, end - 1)
  state.pos = end
  return true
}

/** The line before which no math block ends any more, by parse: opening marks that nothing closes cost one look. */
const unclosedUntil = new WeakMap<StateBlock, number>()

/** The line that ends a math block, searched below its opening line and inside its list item or quote; or -1. */
function closingLine(state: StateBlock, line: number, endLine: number): number {
  if (line < (unclosedUntil.get(state) ?? 0)) return -1
  // A block that would end the list item lies outside it.
  const indent = Math.min(state.blkIndent, state.sCount[line]!)
  let next = line + 1
  for (; next < endLine; next++) {
    if (!state.isEmpty(next) && state.sCount[next]! < indent) break
    if (/\$\$\s*$/.test(lineText(state, next))) return next
  }
  unclosedUntil.set(state, next)
  return -1
}

/** "$$" to "$$", on one line or many. Without a closing line the lines stay text. */
function blockMath(state: StateBlock, line: number, endLine: number, silent: boolean): boolean {
  const opening = lineText(state, line)
  if (!opensMath(opening) || state.sCount[line]! - state.blkIndent >= 4) return false
  const first = opening.slice(2).trimEnd()
  const last = first.endsWith("$$") ? line : closingLine(state, line, endLine)
  if (last < 0) return false
  if (silent) return true
  const lines = [first]
  for (let next = line + 1; next <= last; next++) lines.push(lineText(state, next))
  const token = state.push("qz_math_block", "div", 0)
  token.content = lines.join("\n").trimEnd().slice(0, -2).trim()
  state.line = last + 1
  token.map = [line, state.line]
  return true
}

export function mathPlugin(md: Tokenizer) {
  md.inline.ruler.after("escape", "qz_math", inlineMath)
  md.block.ruler.before("fence", "qz_math_block", blockMath, {
    alt: ["paragraph", "reference", "blockquote", "list"],
  })
}
