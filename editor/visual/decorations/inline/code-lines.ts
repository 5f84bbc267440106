import type {Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  adjacentSibling,
  type CodeContext,
  closingFence,
  codeContextAt,
  isHeading,
  lineNumberAt,
  type TextRange,
} from "../../../syntax"
import {css, paragraphSpaceAfter, paragraphSpaceBefore, quoteBlock} from "../../layout/spacing"
import type {InlinePass} from "./pass"

/** What the lines of a code block have in common. Numbers are line numbers. */
interface CodeBlockLines {
  node: SyntaxNode
  context: CodeContext
  first: number
  last: number
  /** The first and last line of the body, which open and close the box. */
  bodyFirst: number
  bodyLast: number
  isFence(line: Line): boolean
}

function readBlock({state}: InlinePass, node: SyntaxNode, context: CodeContext): CodeBlockLines {
  const first = lineNumberAt(state, node.from)
  const last = lineNumberAt(state, node.to)
  const common = {node, context, first, last}
  if (context.math)
    return {
      ...common,
      bodyFirst: lineNumberAt(state, context.from),
      bodyLast: lineNumberAt(state, context.to),
      isFence: line => line.to < context.from || line.from > context.to,
    }
  if (!context.fenced) return {...common, bodyFirst: first, bodyLast: last, isFence: () => false}
  // A closed block without a line in between shows its closing line as an empty one.
  const isEmpty = last === first + 1 && context.from === context.to
  const isClosed = closingFence(node) !== null && !isEmpty
  return {
    ...common,
    bodyFirst: first + 1,
    bodyLast: isClosed ? last - 1 : last,
    isFence: ({number}) => number === first || (isClosed && number === last),
  }
}

/** The quote markers and indentation that the block's lines share take no room. */
function hidePrefix({list}: InlinePass, {node, context: {prefix}, first}: CodeBlockLines, line: Line) {
  if (!prefix) return
  if (line.number > first) {
    if (line.text.startsWith(prefix)) list.hide(line.from, line.from + prefix.length)
  } else if (!prefix.trim()) list.hide(line.from, node.from)
}

function enclosingQuote(node: SyntaxNode) {
  for (let quote = node.parent; quote; quote = quote.parent) {
    const container = quote.parent?.name
    if (quote.name === "Blockquote" && (container === "Document" || container === "ListItem")) return quote
  }
}

const codePadding = `max(8px,${css("--qz-paragraph-space-before", css("--qz-code-padding-block", "8px"))})`

/**
 * Padding in a quote, whose own would else hold: inside the box, and around it on the lines of the fences. Those that
 * begin or end the quote keep its own.
 */
function quotedPadding({state}: InlinePass, block: CodeBlockLines, line: Line) {
  const {node, first, last, bodyFirst, bodyLast} = block
  const {number} = line
  const quote = enclosingQuote(node)
  const startsQuote = quote !== undefined && lineNumberAt(state, quote.from) === first
  const endsQuote = quote !== undefined && lineNumberAt(state, quote.to) === last
  if (block.isFence(line)) {
    if (number === first) return startsQuote ? "" : `padding-top:${paragraphSpaceBefore(undefined, 1)}`
    return endsQuote ? "" : `padding-bottom:${paragraphSpaceAfter}`
  }
  const above = number === bodyFirst ? codePadding : "0px"
  const below = number === bodyLast ? codePadding : "0px"
  // The last line of code without an end.
  const atEnd = endsQuote && number === last ? ` + ${quoteBlock} + ${paragraphSpaceAfter}` : ""
  return `padding-top:${above};padding-bottom:calc(${below}${atEnd})`
}

function openerAttributes({state}: InlinePass, {node, context}: CodeBlockLines): Record<string, string> {
  const previous = adjacentSibling(node, -1)
  return {
    "data-code-language":
      (context.info && state.sliceDoc(context.info.from, context.info.to)) ||
      (context.math ? "katex" : "text"),
    "data-code-first": String(previous === null),
    "data-code-after-heading": String(previous !== null && isHeading(previous)),
  }
}

function decorateLine(pass: InlinePass, block: CodeBlockLines, line: Line) {
  const {list, editor} = pass
  const {bodyFirst, bodyLast, first} = block
  const isFence = block.isFence(line)
  const numbered = editor.preferences.codeLineNumber !== false && !isFence
  hidePrefix(pass, block, line)
  if (block.context.prefix.includes(">")) list.line(line.from, {style: quotedPadding(pass, block, line)})
  const digits = String(Math.max(1, bodyLast - bodyFirst + 1)).length
  list.line(line.from, {
    class: `qz-code-line${isFence ? " qz-code-fence" : ""}${numbered ? " qz-code-numbered" : ""}`,
    "data-code-number": String(line.number - bodyFirst + 1),
    "data-code-start": String(line.number === bodyFirst),
    "data-code-end": String(line.number === bodyLast),
    ...(numbered && {style: `--qz-code-gutter-digits:${digits}`}),
    ...(isFence && line.number === first && openerAttributes(pass, block)),
  })
}

/** Fenced code, indented code and display math: a box of numbered lines between collapsed fences. */
export function decorateCode(pass: InlinePass, node: SyntaxNode, range: TextRange) {
  const {state, list, decoratedLines} = pass
  const context = codeContextAt(state, node.from)
  if (!context) return
  for (let child = node.firstChild; child; child = child.nextSibling)
    if (child.name === "CodeInfo" || child.name === "CodeMark") list.hide(child.from, child.to)
  const block = readBlock(pass, node, context)
  const from = Math.max(block.first, lineNumberAt(state, range.from))
  const to = Math.min(block.last, lineNumberAt(state, range.to))
  for (let number = from; number <= to; number++) {
    if (decoratedLines.has(number)) continue
    decoratedLines.add(number)
    decorateLine(pass, block, state.doc.line(number))
  }
}
