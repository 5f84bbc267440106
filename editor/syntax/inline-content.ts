import type {SyntaxNode} from "@lezer/common"
import type {TextRange} from "./nodes"
import {markContentRange} from "./nodes"

const formatting = new Set(["StrongEmphasis", "Emphasis", "Strikethrough", "Highlight"])
const notText = /Mark$|^(?:URL|LinkTitle|LinkLabel|HTMLTag)$/

/** The pieces of an inline node that are shown as text: without marks, addresses and titles. */
export function inlineContentRanges(node: SyntaxNode): TextRange[] {
  const {from, to} = markContentRange(node)
  if (formatting.has(node.name)) return [{from, to}]
  const ranges: TextRange[] = []
  let start = from
  const addUpTo = (end: number) => {
    if (start < end) ranges.push({from: start, to: end})
  }
  node.cursor().iterate(({name, from: hiddenFrom, to: hiddenTo}) => {
    if (!notText.test(name)) return true
    addUpTo(Math.min(hiddenFrom, to))
    start = Math.max(start, hiddenTo)
    return false
  })
  addUpTo(to)
  return ranges
}

/** From the opening "$" to behind the closing one, and the formula between them. */
export interface InlineMath extends TextRange {
  value: string
}

const isSpace = (character: string | undefined) => character === undefined || /\s/.test(character)

/** The formulas between single dollar signs in a text. */
export function findInlineMath(text: string): InlineMath[] {
  const found: InlineMath[] = []
  for (let from = text.indexOf("$"); from >= 0; ) {
    const to = closingDollar(text, from)
    if (to) found.push({from, to, value: text.slice(from + 1, to - 1)})
    from = text.indexOf("$", to ?? from + 1)
  }
  return found
}

/** The position after the "$" that closes the formula opened at `from`, if one does. */
function closingDollar(text: string, from: number): number | undefined {
  if (text[from - 1] === "\\" || text[from - 1] === "$" || text[from + 1] === "$" || isSpace(text[from + 1]))
    return
  for (let at = from + 1; at < text.length && text[at] !== "\n"; at++) {
    if (text[at] !== "$" || text[at - 1] === "\\") continue
    const next = text[at + 1]
    if (isSpace(text[at - 1]) || next === "$" || (next && next >= "0" && next <= "9")) return
    return at + 1
  }
}
