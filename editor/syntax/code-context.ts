import {syntaxTree} from "@codemirror/language"
import {type EditorState, type Line, Text} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {countLeading} from "../../packages/core"
import {continuedPrefix} from "./list-marker"
import {closingFence, isMathBlock, isOneLineFence, unclosedFenceAtEnd} from "./nodes"

/** The code or display math around a position. */
export interface CodeContext {
  node: SyntaxNode
  inline: boolean
  fenced: boolean
  /** The part that is edited: without fences, and without what stands before the first body line. */
  from: number
  to: number
  /** A fence's info string; "latex" for math. */
  language: string
  info?: SyntaxNode
  /** What every line of the body begins with, since the block stands in a quote or list. */
  prefix: string
  /** Start of the line after the opening fence. */
  bodyFrom: number
  math?: true
}

/** What the lines of a block begin with, since it stands in a quote or list. */
function bodyPrefix(state: EditorState, node: SyntaxNode) {
  const {from, text} = state.doc.lineAt(node.from)
  return continuedPrefix(text.slice(0, node.from - from))
}

const isBlank = (state: EditorState, from: number, to: number) => !state.sliceDoc(from, to).trim()

/** The position after a prefix, if the text there begins with it; an empty line lacks the blanks at its end. */
function skipPrefix(state: EditorState, position: number, prefix: string) {
  const {from, text} = state.doc.lineAt(position)
  const rest = text.slice(position - from)
  return (
    position +
    (rest.startsWith(prefix) || rest === prefix.trimEnd() ? Math.min(rest.length, prefix.length) : 0)
  )
}

function mathContext(state: EditorState, node: SyntaxNode): CodeContext {
  const opening = state.doc.lineAt(node.from)
  const prefix = bodyPrefix(state, node)
  const openerAlone = isBlank(state, node.from + 2, opening.to) && node.to > opening.to
  const bodyFrom = openerAlone ? opening.to + 1 : node.from + 2
  const from = openerAlone ? skipPrefix(state, bodyFrom, prefix) : bodyFrom
  const closing = closingFence(node)
  let to = closing?.from ?? node.to
  if (closing) {
    const line = state.doc.lineAt(closing.from)
    if (line.from > opening.from && isBlank(state, line.from + prefix.length, closing.from))
      to = line.from - 1
  }
  return {
    node,
    inline: false,
    fenced: true,
    from,
    to: Math.max(from, to),
    language: "latex",
    prefix,
    bodyFrom,
    math: true,
  }
}

function fencedContext(state: EditorState, node: SyntaxNode): CodeContext {
  const prefix = bodyPrefix(state, node)
  const bodyFrom = Math.min(state.doc.lineAt(node.from).to + 1, node.to)
  const from = Math.min(skipPrefix(state, bodyFrom, prefix), node.to)
  const closing = closingFence(node)
  const to = closing ? Math.max(from, state.doc.lineAt(closing.from).from - 1) : node.to
  const info = node.getChild("CodeInfo") ?? undefined
  const language = info ? state.sliceDoc(info.from, info.to) : ""
  return {node, inline: false, fenced: true, from, to, language, info, prefix, bodyFrom}
}

function inlineContext(node: SyntaxNode): CodeContext {
  const from = node.firstChild?.to ?? node.from
  const to = node.lastChild?.from ?? node.to
  return {node, inline: true, fenced: false, from, to, language: "", prefix: "", bodyFrom: node.from}
}

/** The code or math that a position stands in. A fence without a line below it isn't one yet. */
export function codeContextAt(
  state: EditorState,
  position = state.selection.main.head,
): CodeContext | undefined {
  const tree = syntaxTree(state)
  let node: SyntaxNode | null = unclosedFenceAtEnd(state, position, tree) ?? tree.resolve(position, 1)
  for (; node; node = node.parent)
    if (node.name === "InlineCode") return inlineContext(node)
    else if (node.name === "FencedCode") {
      if (isOneLineFence(state, node)) return
      return isMathBlock(state, node) ? mathContext(state, node) : fencedContext(state, node)
    } else if (node.name === "CodeBlock") {
      const {from, to} = node
      return {node, inline: false, fenced: false, from, to, language: "", prefix: "", bodyFrom: from}
    }
}

const commonLength = (a: string, b: string) => {
  let length = 0
  while (length < a.length && length < b.length && a[length] === b[length]) length++
  return length
}

/** The block of code that holds the whole selection. */
export function codeAroundSelection(state: EditorState): CodeContext | undefined {
  const code = codeContextAt(state)
  const {from, to} = state.selection.main
  return code && !code.inline && from >= code.from && to <= code.to ? code : undefined
}

/** Where the own text of a line in a raw block begins, behind what the quotes and lists around the block put there. */
export const rawLineStart = (state: EditorState, node: SyntaxNode, line: Line) =>
  line.from <= node.from ? node.from : line.from + commonLength(line.text, bodyPrefix(state, node))

interface CodeBodyDocument {
  doc: Text
  /** Turns a position of the outer document into one of the body. */
  local(position: number): number
  /** Turns a position of the body into one of the outer document. */
  parent(position: number): number
}

/** The body of a code block as a document of its own, without what its quote or list puts before each line. */
export function codeBodyDocument(state: EditorState, context: CodeContext): CodeBodyDocument {
  const {from, to, prefix} = context
  const lines: string[] = []
  /** Where each line's own text starts in the outer document. */
  const starts: number[] = []
  for (let position = from; position <= to; ) {
    const line = state.doc.lineAt(position)
    const start = position === from ? from : line.from + commonLength(line.text, prefix)
    const end = Math.min(line.to, to)
    starts.push(Math.min(start, end))
    lines.push(line.text.slice(starts.at(-1)! - line.from, end - line.from))
    position = line.to + 1
  }
  const doc = Text.of(lines)
  return {
    doc,
    local(position) {
      const index = Math.max(0, countLeading(starts, start => start <= position) - 1)
      const line = doc.line(index + 1)
      return Math.min(line.to, Math.max(line.from, line.from + position - starts[index]!))
    },
    parent(position) {
      const line = doc.lineAt(position)
      return starts[line.number - 1]! + position - line.from
    },
  }
}
