// Where new lines and moved blocks go, so that they stand alone and nothing around them is torn.
import {syntaxTree} from "@codemirror/language"
import type {EditorState, Line} from "@codemirror/state"
import {
  closingFence,
  endSeparator,
  frontMatterNode,
  isBlankQuoteLine,
  isListItem,
  outward,
  quoteAround,
  quoteDepthOf,
  quotePrefix,
  type TextRange,
  textLineBeside,
  topLevelBlock,
} from "../../syntax"
import {type BlockTarget, bodyOf} from "./target"

export interface Insertion {
  at: number
  insert: string
  /** Where the new text begins in the changed document, as far as this insertion moves it. */
  start: number
}

export const isFrontMatter = ({name}: BlockTarget) => name === "FrontMatter"

/**
 * Whether something stands in the line above or below the one of a position, which would go on with what is written
 * there.
 */
function hasTextBeside({doc}: EditorState, position: number, direction: -1 | 1, prefix = "") {
  const number = doc.lineAt(position).number + direction
  if (number < 1 || number > doc.lines) return false
  const {text} = doc.line(number)
  return prefix ? !isBlankQuoteLine(text) : text.trim() !== ""
}

/** An empty line before a block, apart from both its neighbours. */
export function lineBefore(state: EditorState, {from, prefix}: BlockTarget): Insertion {
  const separator = `\n${prefix}`
  const lead = hasTextBeside(state, from, -1, prefix) ? separator : ""
  return {at: from, insert: lead + separator + separator, start: from + lead.length}
}

/** An empty line behind a block. */
export function lineAfter(state: EditorState, {to, prefix}: BlockTarget): Insertion {
  const separator = `\n${prefix}`
  const trail = hasTextBeside(state, to, 1, prefix) ? separator : ""
  return {at: to, insert: separator + separator + trail, start: to + 2 * separator.length}
}

const undivided = /^(?:FencedCode|CodeBlock|Table|HTMLBlock)$/

/**
 * A block's text put before the line of a position, or with none at the document's end. Blocks from quotes join the
 * quote that they are put in; list items, code, formulas, tables and HTML aren't split.
 */
export function placeBlock(state: EditorState, block: BlockTarget, position: number | undefined): Insertion {
  const {doc} = state
  const body = closed(state, block)
  if (position === undefined) {
    const separator = endSeparator(state)
    // A file that ends with a line's end goes on doing so.
    const end = doc.sliceString(doc.length - 1) === "\n" ? "\n" : ""
    return {at: doc.length, insert: separator + body + end, start: doc.length + separator.length}
  }
  const frontMatter = frontMatterNode(state)
  if (frontMatter && position <= frontMatter.to) {
    const {to} = frontMatter
    return {at: to, insert: `\n\n${body}${hasTextBeside(state, to, 1) ? "\n" : ""}`, start: to + 2}
  }
  const dropped = doc.lineAt(position)
  const inner = syntaxTree(state).resolve(dropped.from + /^[ \t>]*/.exec(dropped.text)![0].length, 1)
  const around = [...outward(inner)]
  const whole = around.findLast(isListItem) ?? around.find(({name}) => undivided.test(name))
  const line = whole ? doc.lineAt(whole.from) : dropped
  const prefix = block.prefix.includes(">") ? quoteAround(line.text) : ""
  const at = line.from + prefix.length
  const separator = `\n${prefix}`
  // Three dashes at the very start would open front matter.
  const lead = hasTextBeside(state, at, -1, prefix) || (at === 0 && body.startsWith("---")) ? separator : ""
  const text = body.replaceAll("\n", separator)
  return {at, insert: lead + text + separator + separator, start: at + lead.length}
}

/** Whether a place is in a block, or parted from it by nothing but blank lines of its quote. */
export function isBeside({doc}: EditorState, {from, to, prefix}: BlockTarget, at: number): boolean {
  if (at >= from && at <= to) return true
  const {text} = doc.lineAt(at)
  const between = at < from ? doc.sliceString(at, from) : doc.sliceString(to, at)
  return (
    quoteDepthOf(quotePrefix(text)) === quoteDepthOf(prefix) && between.split("\n").every(isBlankQuoteLine)
  )
}

/** What goes with a block that moves away: the smaller gap beside it, so that the other one parts its neighbours. */
export function withGap({doc}: EditorState, {from, to, prefix}: BlockTarget): TextRange {
  const depth = quoteDepthOf(prefix)
  const [first, last] = [doc.lineAt(from), doc.lineAt(to)]
  const neighbour = (start: Line, direction: -1 | 1): Line | undefined => {
    const line = textLineBeside(doc, start, direction)
    return line && quoteDepthOf(quotePrefix(line.text)) >= depth ? line : undefined
  }
  const above = neighbour(first, -1)
  const below = neighbour(last, 1)
  const gapAbove = above ? first.number - above.number : Infinity
  const gapBelow = below ? below.number - last.number : Infinity
  const isInList = prefix !== quotePrefix(prefix)
  // What is all that parts two texts leaves a blank line.
  if (isInList || from === to || Math.max(gapAbove, gapBelow) === 1) return {from, to}
  if (above && gapAbove <= gapBelow) return {from: above.to, to: last.to}
  return below ? {from, to: below.from + quotePrefix(below.text, depth).length} : {from, to}
}

/** The text of a block. What only the document's end closes would take in all that follows at another place. */
function closed(state: EditorState, block: BlockTarget): string {
  const body = bodyOf(state, block)
  const node = syntaxTree(state).resolve(block.from, 1)
  const fence = topLevelBlock(node, true)
  if (fence.name !== "FencedCode" || closingFence(fence)) return body
  return `${body}\n${/^(?:`+|~+|\$\$)/.exec(body)?.[0] ?? ""}`
}
