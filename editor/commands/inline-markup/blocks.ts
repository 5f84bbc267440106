import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isTocMarker} from "../../markdown"
import {alertHeadOf, enclosing, isLiteralBlock, isTextBlock, ownTextStart, type TextRange} from "../../syntax"

/** A block whose text can be formatted. */
export interface FormattableBlock {
  node: SyntaxNode
  /** The block's text, without its heading mark, task box or footnote label. */
  text: TextRange
  /** The selected part of the text. */
  selected: TextRange
}

const blockLabel = /^(?:#{1,6}[ \t]+|\[[ xX]\](?:[ \t]+|$)|\[\^[^\]]+\]:[ \t]*)/

/** The text of a block without its heading marks, task box or footnote label. */
export function textOf(state: EditorState, node: SyntaxNode): TextRange {
  const {from} = node
  // Blanks behind a mark without text are none of the node.
  const firstLine = state.sliceDoc(from, state.doc.lineAt(from).to)
  const start = from + (node.name === "TableCell" ? 0 : (blockLabel.exec(firstLine)?.[0].length ?? 0))
  const closing = node.getChildren("HeaderMark")[1]
  const to = closing ? from + state.sliceDoc(from, closing.from).trimEnd().length : node.to
  return {from: start, to: Math.max(start, to)}
}

/** Where what can be formatted begins: behind the head of an alert, which would be none with marks around it. */
export function formattableFrom(state: EditorState, {parent}: SyntaxNode, text: TextRange): number {
  const head = parent?.name === "Blockquote" ? alertHeadOf(state, parent) : undefined
  if (!head || head.from < text.from || head.to > text.to) return text.from
  const blanks = /^[ \t]*/.exec(state.sliceDoc(head.to, text.to))![0].length
  return head.to + blanks
}

/** A selection without the line breaks at its ends, and what a quote or list puts behind them: those are no text. */
function withoutEdgeBreaks(state: EditorState, {from, to}: TextRange): TextRange {
  if (from >= to) return {from, to}
  const lineBreak = /^\\?\n/.exec(state.sliceDoc(from, from + 2))?.[0].length ?? 0
  const start = Math.max(from, ownTextStart(state, from + lineBreak))
  const text = state.sliceDoc(Math.max(from, to - 64), to)
  const isBeforeBreak = state.sliceDoc(to, to + 1) === "\n"
  const end = (isBeforeBreak ? /\\$/ : /\\?\n[ \t>]*$/).exec(text)?.[0].length ?? 0
  return {from: start, to: Math.max(start, to - end)}
}

/** A formula can only be formatted as a whole: a part of it may mean nothing. */
function withWholeFormulas(state: EditorState, {from, to}: TextRange): TextRange {
  if (from >= to) return {from, to}
  const first = enclosing(state, from, 1, "InlineMath")
  const last = enclosing(state, to, -1, "InlineMath")
  // Of one that only a mark is selected of, nothing is.
  return {
    from: first ? (from < first.to - 1 ? first.from : first.to) : from,
    to: last ? (to > last.from + 1 ? last.to : last.from) : to,
  }
}

/** Whether a paragraph is drawn as a table of contents, which it would be no more with marks in it. */
export const isContents = (state: EditorState, {from, to}: SyntaxNode) =>
  to - from === "[toc]".length && isTocMarker(state.sliceDoc(from, to))

/** The blocks of text that a range touches; of a table only a cell that holds the whole range. */
export function formattableBlocks(state: EditorState, {from, to}: TextRange): FormattableBlock[] {
  const blocks: FormattableBlock[] = []
  syntaxTree(state).iterate({
    from,
    to,
    enter({node}) {
      if (isLiteralBlock(node) || (from < to && isContents(state, node))) return false
      if (node.name === "Table") return node.from <= from && node.to >= to
      const isCell = node.name === "TableCell" && node.from <= from && node.to >= to
      if (!isCell && !isTextBlock(node)) return
      const text = textOf(state, node)
      const inText = {from: Math.max(from, formattableFrom(state, node, text)), to: Math.min(to, text.to)}
      const selected = withWholeFormulas(state, withoutEdgeBreaks(state, inText))
      if (selected.from < selected.to || (from === to && from >= text.from && from <= text.to))
        blocks.push({node, text, selected})
      return false
    },
  })
  return blocks
}
