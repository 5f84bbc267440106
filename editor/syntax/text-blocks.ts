import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {type AlertHead, alertHeadOf} from "./alerts"
import {containerPrefixLength, isBlankQuoteLine, quotePrefix, sameQuotePrefix, withoutBlanks} from "./lines"
import {
  isHeading,
  isRawBlock,
  isTextBlock,
  listContinuationIndent,
  nodeAt,
  outward,
  topLevelBlock,
} from "./nodes"
import {hardBreakPattern, hardBreaksField} from "./state/hard-breaks"

/** The innermost node at a position and its ancestors. */
const ancestorsAt = (state: EditorState, position: number, side: -1 | 1) =>
  outward(nodeAt(state, position, side))

interface TextBlock {
  from: number
  to: number
  /** What stands before the block on its first line. */
  prefix: string
  /** Missing where the line holds no block of text. */
  node?: SyntaxNode
}

/** Where a block's text begins: below the head of an alert, which the page draws above it. */
function textStart({doc}: EditorState, node: SyntaxNode, head: AlertHead | undefined): number {
  if (!head?.isAlone || head.from !== node.from) return node.from
  const {number, to} = doc.lineAt(head.from)
  if (to >= node.to) return node.from
  const {from, text} = doc.line(number + 1)
  return from + quotePrefix(text).length
}

/** The paragraph, task or heading at a position, by default where the selection begins; or else the rest of its line. */
export function textBlockAt(state: EditorState, position = state.selection.main.from): TextBlock {
  // Where a block ends, nothing of it is behind the position.
  const node = [...ancestorsAt(state, position, 1), ...ancestorsAt(state, position, -1)].find(isTextBlock)
  if (node) {
    const quote = node.parent?.name === "Blockquote" ? node.parent : undefined
    const from = textStart(state, node, quote && alertHeadOf(state, quote))
    const line = state.doc.lineAt(from)
    return {from, to: node.to, prefix: line.text.slice(0, from - line.from), node}
  }
  const line = state.doc.lineAt(position)
  const length = containerPrefixLength(line.text)
  return {from: line.from + length, to: line.to, prefix: line.text.slice(0, length)}
}

/** The list item whose later paragraph (not the one on the item's first line) ends at a position. */
export function listParagraphEnd(
  state: EditorState,
  position: number,
): {owner: SyntaxNode; paragraph: SyntaxNode} | undefined {
  const line = state.doc.lineAt(position)
  if (position !== line.to || !line.text.trim()) return
  let paragraph: SyntaxNode | undefined
  for (const node of ancestorsAt(state, position, -1)) {
    if (isRawBlock(node) || node.name === "InlineCode") return
    if (node.name === "Paragraph" || node.name === "Task") paragraph ??= node
    if (node.name !== "ListItem") continue
    const isLater = paragraph && paragraph.from > state.doc.lineAt(node.from).to
    return isLater && paragraph!.to === position ? {owner: node, paragraph: paragraph!} : undefined
  }
}

const quotePrefixAt = (state: EditorState, position: number) => quotePrefix(state.doc.lineAt(position).text)

/** The list item that a blank line right below the item's text goes on with. */
export function listContinuationLine(state: EditorState, number: number): SyntaxNode | undefined {
  const {doc} = state
  if (number < 2 || number > doc.lines) return
  const {text} = doc.line(number)
  if (!isBlankQuoteLine(text)) return
  const above = doc.line(number - 1)
  if (isBlankQuoteLine(above.text)) return
  const prefix = quotePrefix(text)
  for (const node of ancestorsAt(state, above.to, -1)) {
    if (isRawBlock(node)) return
    if (node.name !== "ListItem") continue
    const itemPrefix = quotePrefixAt(state, node.from)
    if (withoutBlanks(prefix) !== withoutBlanks(itemPrefix)) continue
    const indent = listContinuationIndent(state, node)
    if (indent !== undefined && text.startsWith(indent)) return node
    if (number === doc.lines && itemPrefix && sameQuotePrefix(text, itemPrefix)) return node
  }
}

const quoteMarkersOnly = /^[ \t>]*$/

/** The list item that a quoted blank line goes on with across another one, two lines below the item's text. */
export function quotedListContinuationLine(state: EditorState, number: number): SyntaxNode | undefined {
  const {doc} = state
  if (number < 3 || number > doc.lines) return
  const line = doc.line(number)
  if (!/^[ \t>]*[ \t]$/.test(line.text)) return
  const between = doc.line(number - 1).text
  if (!quoteMarkersOnly.test(between)) return
  for (const node of ancestorsAt(state, doc.line(number - 2).to, -1)) {
    if (isRawBlock(node) && node.to >= line.from) return
    if (node.name !== "ListItem") continue
    const indent = listContinuationIndent(state, node)
    if (indent === undefined || !line.text.startsWith(indent)) continue
    // The line between may be indented as the item's text is.
    if (withoutBlanks(between) === withoutBlanks(quotePrefixAt(state, node.from))) return node
  }
}

/** Whether a blank line is the empty line that a hard break leaves at the end of its paragraph. */
export function isHardBreakTailLine(state: EditorState, number: number): boolean {
  const {doc} = state
  const breaks = state.field(hardBreaksField, false)
  if (!breaks?.length || number < 2 || number > doc.lines) return false
  if (number < doc.lines && !isBlankQuoteLine(doc.line(number + 1).text)) return false
  const above = doc.line(number - 1)
  if (!breaks.includes(above.to) || !hardBreakPattern.test(above.text)) return false
  for (const node of ancestorsAt(state, above.to, -1)) {
    if (node.name === "Paragraph" || node.name === "Task") return true
    if (isRawBlock(node) || isHeading(node)) return false
  }
  return false
}

const isBlankTail = (state: EditorState, number: number) =>
  isBlankQuoteLine(state.doc.line(number).text) && isHardBreakTailLine(state, number)

/** The block at a position together with the empty line that a hard break leaves after it. */
export function blockWithHardBreakTail(
  state: EditorState,
  position: number,
  stopAtQuotes = false,
): {node: SyntaxNode; from: number; to: number} | undefined {
  let line = state.doc.lineAt(position)
  if (isBlankTail(state, line.number)) line = state.doc.line(line.number - 1)
  const at = Math.min(position, line.to)
  const node = topLevelBlock(nodeAt(state, at, at === line.from ? 1 : -1), stopAtQuotes)
  if (node.name === "Document") return
  const last = state.doc.lineAt(node.to)
  if (last.number === state.doc.lines || !isBlankTail(state, last.number + 1)) return
  return {node, from: node.from, to: state.doc.line(last.number + 1).to}
}
