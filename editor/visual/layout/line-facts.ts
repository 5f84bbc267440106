import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  type AlertHead,
  alertHeadOf,
  type BlankRun,
  blankRunAt,
  isBlankQuoteLine,
  isHardBreakTailLine,
  isHeading,
  isList,
  isListItem,
  isOneLineFence,
  isRawBlock,
  lineNumberAt,
  listContinuationLine,
  quotedListContinuationLine,
  quotePrefix,
  unclosedFenceAtEnd,
} from "../../syntax"

/** A quote that a line stands in. */
interface EnclosingQuote {
  node: SyntaxNode
  /** Number of lists between the quote and the line. */
  listsBelow: number
  starts: boolean
  ends: boolean
}

/** A list item that begins with a quote, on its first line. */
interface MarkedItem {
  node: SyntaxNode
  /** Numbers of lists and quotes between the item and the line. */
  listsBelow: number
  quotesBelow: number
}

/** What the syntax tree says of a line. */
export interface LineFacts {
  line: Line
  /** Number of the last line that it stands for: a widget may show several lines as one. */
  lastLine: number
  /** Length of the quote prefix. */
  prefixLength: number
  run: BlankRun | undefined
  /** Whether the line shows code or HTML. */
  inCode: boolean
  /** The innermost list item, unless a quote inside it holds the line. */
  item: SyntaxNode | undefined
  listDepth: number
  markedItem: MarkedItem | undefined
  /** From the inside out. */
  quotes: EnclosingQuote[]
  /** The paragraph or heading that the line belongs to. */
  textBlock: SyntaxNode | undefined
  /** The top-level block, or the innermost node where there is none. */
  topBlock: SyntaxNode
  hasTopBlock: boolean
  /** The innermost quote around the line that is an alert. */
  alert: (EnclosingQuote & {head: AlertHead}) | undefined
  /** The empty line that a hard break leaves at a paragraph's end. */
  isHardBreakTail: boolean
  /** The line continues a list item through an empty quote line. */
  continuesQuotedItem: boolean
}

const isTextBlock = (state: EditorState, node: SyntaxNode) =>
  node.name === "Paragraph" || isHeading(node) || isOneLineFence(state, node)

/** In a list item, the paragraph or task that covers the line although no node starts on it. */
function itemText(item: SyntaxNode, line: Line): SyntaxNode | undefined {
  let child = item.childAfter(line.from)
  while (child && (child.name === "ListMark" || child.name === "QuoteMark")) child = child.nextSibling
  if (child?.name !== "Paragraph" && child?.name !== "Task") return
  return child.from <= line.to && child.to >= line.from ? child : undefined
}

/** Whether a line is the first one of an item that begins with a quote. */
function beginsWithQuote(node: SyntaxNode, line: Line): boolean {
  const item = isListItem(node) ? node : node.parent
  if (!isListItem(item) || item!.from < line.from) return false
  const marker = item!.getChild("ListMark")
  return marker?.nextSibling?.name === "Blockquote" && marker.nextSibling.from <= line.to
}

/** The node that a line belongs to, though it may be blank. */
function nodeOfLine(state: EditorState, top: SyntaxNode, line: Line, prefixLength: number): SyntaxNode {
  const blanks = /^[ \t]*/.exec(line.text.slice(prefixLength))![0].length
  const probe = Math.min(line.to, line.from + prefixLength + blanks + 1)
  const node =
    listContinuationLine(state, line.number) ??
    unclosedFenceAtEnd(state, probe, top) ??
    top.resolve(probe, line.length && probe === line.to ? -1 : 1)
  return beginsWithQuote(node, line) ? top.resolve(line.to, -1) : node
}

/** What stands around a line, read from its node outward. */
function readAncestors(state: EditorState, innermost: SyntaxNode, line: number, lastLine: number) {
  let inCode = false
  let item: SyntaxNode | undefined
  let itemIsQuoted = false
  let markedItem: MarkedItem | undefined
  let listDepth = 0
  let textBlock: SyntaxNode | undefined
  let topBlock: SyntaxNode | undefined
  const quotes: EnclosingQuote[] = []
  for (let node = innermost; node.parent; node = node.parent) {
    topBlock = node
    if (isRawBlock(node) && !isOneLineFence(state, node)) inCode = true
    if (isList(node)) listDepth++
    if (isListItem(node) && quotes.length > 0 && lineNumberAt(state, node.from) === line)
      markedItem ??= {node, listsBelow: listDepth, quotesBelow: quotes.length}
    if (isListItem(node) && !item) {
      item = node
      itemIsQuoted = quotes.length > 0
    } else if (node.name === "Blockquote")
      quotes.push({
        node,
        listsBelow: listDepth,
        starts: lineNumberAt(state, node.from) === line,
        ends: lineNumberAt(state, node.to) === lastLine,
      })
    else if (!textBlock && isTextBlock(state, node)) textBlock = node
  }
  return {inCode, item, itemIsQuoted, markedItem, listDepth, textBlock, topBlock, quotes}
}

function findAlert(state: EditorState, quotes: readonly EnclosingQuote[]): LineFacts["alert"] {
  for (const quote of quotes) {
    const head = alertHeadOf(state, quote.node)
    if (head?.isAlone) return {...quote, head}
  }
}

/**
 * Reads a line.
 * @param top the syntax tree's top node
 * @param drawnEnd the end of the widget that the line ends with
 */
export function readLine(state: EditorState, top: SyntaxNode, number: number, drawnEnd?: number): LineFacts {
  const line = state.doc.line(number)
  const lastLine = drawnEnd === undefined ? number : lineNumberAt(state, drawnEnd)
  const prefixLength = quotePrefix(line.text).length
  const continuedItem = quotedListContinuationLine(state, number)
  const innermost = continuedItem ?? nodeOfLine(state, top, line, prefixLength)
  const {item, itemIsQuoted, topBlock, ...around} = readAncestors(state, innermost, number, lastLine)
  const textBlock = around.textBlock ?? (item && itemText(item, line))
  return {
    ...around,
    inCode: around.inCode && drawnEnd === undefined,
    line,
    lastLine,
    prefixLength,
    run: blankRunAt(state, number, top),
    item: itemIsQuoted ? undefined : item,
    textBlock,
    topBlock: topBlock ?? innermost,
    hasTopBlock: topBlock !== undefined,
    alert: findAlert(state, around.quotes),
    isHardBreakTail: isBlankQuoteLine(line.text) && isHardBreakTailLine(state, number),
    continuesQuotedItem: continuedItem !== undefined,
  }
}
