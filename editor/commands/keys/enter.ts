import {insertNewlineKeepIndent} from "@codemirror/commands"
import type {EditorState, StateEffect} from "@codemirror/state"
import {isInlineHtmlTagAllowed} from "../../markdown"
import {
  addHardBreak,
  blankRunAt,
  codeContextAt,
  enclosing,
  isBlankQuoteLine,
  isHeading,
  isListItem,
  isLocked,
  isRawBlock,
  isWholeElement,
  lineTextEnd,
  nodeAt,
  outward,
  ownTextStart,
  quoteAround,
  sourceRangeOf,
  syntaxOptionsFacet,
  type TextRange,
  textMarkOn,
  visualModeFacet,
} from "../../syntax"
import {breakParagraph, isEmptyAfterBreak} from "../break-paragraph"
import {exitQuoteOnEnter} from "../deletion/quotes"
import {autoCloseFence, leaveByTypedFence, openFenceAboveText} from "../fences/closing"
import {codeBlockEnter} from "../fences/run-in-code"
import {settledMarks} from "../inline-markup/edge-blanks"
import {outsideMarksAt} from "../inline-markup/split"
import {insertStructure} from "../insert"
import {continueListOnEnter} from "../lists/enter"
import {continuationLineItem, continuationPrefix} from "../lists/items"
import {gapBelow} from "../paragraph-gaps"
import {replacingSelection} from "../replace/selection"
import {textAt} from "../replace/text-at"
import type {CommandTarget} from "../target"
import {finishTypedTable} from "./typed-table"

const isOff = (target: CommandTarget) =>
  !target.state.facet(visualModeFacet) || isLocked(target.state) || target.state.selection.ranges.length > 1

/** Puts text in place of the selection, and the caret behind it. */
export function replaceSelection(
  target: CommandTarget,
  insert: string,
  effects?: StateEffect<unknown>,
): true {
  const {from, to} = target.state.selection.main
  return insertStructure(target, {from, to, insert, effects})
}

/** Whether the caret is in a table that is being written with bars, row by row. */
const isWritingTable = (state: EditorState) =>
  sourceRangeOf(state)?.isWritten === true &&
  enclosing(state, state.selection.main.head, -1, "Table") !== undefined

/** The mark of a heading that has no text, with the caret behind it. */
function emptyHeadingAt(state: EditorState): TextRange | undefined {
  const {head} = state.selection.main
  const mark = textMarkOn(state, head)
  const isEmpty = mark?.to === head && head === state.doc.lineAt(head).to
  return isEmpty && state.sliceDoc(mark.from, mark.from + 1) === "#" ? mark : undefined
}

/**
 * Behind the last tag of an HTML block Enter leads below it: without a blank line, Markdown would stay HTML there. Within
 * one it makes a line, also in an item.
 */
function htmlEnter(target: CommandTarget): boolean {
  const {state} = target
  const {head} = state.selection.main
  const block = enclosing(state, head, -1, "HTMLBlock")
  if (!block) return false
  const around = continuationPrefix(state, head)
  if (state.sliceDoc(head, block.to).trim())
    return /^ +$/.test(around) && insertStructure(target, {from: head, insert: `\n${around}`})
  const html = state.sliceDoc(block.from, block.to)
  // An item that is a single line of HTML is followed by the next one.
  const isItem = block.prevSibling?.name === "ListMark" && !html.includes("\n")
  if (isItem || !isWholeElement(html)) return false
  return insertStructure(target, {from: head, insert: `\n${around.trimEnd()}\n${around}`})
}

/** The prefix of a new paragraph at the caret; nothing where Enter belongs to lists, source or other blocks. */
function paragraphPrefix({state}: CommandTarget): string | undefined {
  const caret = state.selection.main.from
  const line = state.doc.lineAt(caret)
  if (state.selection.main.empty && caret === line.to && continuationLineItem(state, line.number)) return
  for (const node of outward(nodeAt(state, caret, -1))) {
    if (node.name === "Blockquote") return quoteAround(line.text)
    // A table that shows as source is written line by line.
    if (isRawBlock(node) || node.name === "Table") return
    if (!isListItem(node)) continue
    const run = blankRunAt(state, line.number)
    if (!run || run.inList) return
  }
  return ""
}

/** Enter in the visual mode: a new paragraph, a new line of code, or the way out of a quote. */
export function visualEnter(target: CommandTarget): boolean {
  if (isOff(target)) return false
  const {state} = target
  // What is left of the selection then takes the caret's own rules.
  if (!state.selection.main.empty || settledMarks(state)) return replacingSelection(visualEnter)(target)
  if (!sourceRangeOf(state) && (autoCloseFence(target) || openFenceAboveText(target))) return true
  const code = codeContextAt(state)
  if (code && !code.inline)
    return code.fenced && (leaveByTypedFence(target, code) || codeBlockEnter(target, code))
  if (enclosing(state, state.selection.main.head, -1, "FrontMatter")) return insertNewlineKeepIndent(target)
  if (isWritingTable(state)) return breakParagraph(target, "")
  if (htmlEnter(target)) return true
  if (sourceRangeOf(state)) return false
  // In quotes and lists a table shows as it is written. A break in one of its rows would make text of the others.
  const table = enclosing(state, state.selection.main.head, -1, "Table")
  if (table) {
    const around = continuationPrefix(state, state.selection.main.head)
    return insertStructure(target, {from: table.to, insert: `\n${around.trimEnd()}\n${around}`})
  }
  if (finishTypedTable(target)) return true
  // A heading without text becomes a paragraph, as an empty item does.
  const mark = emptyHeadingAt(state)
  if (mark) return insertStructure(target, {...mark, insert: ""})
  const prefix = paragraphPrefix(target)
  if (prefix === undefined) return false
  const line = state.doc.lineAt(state.selection.main.from)
  const isEmptyQuote = prefix && isBlankQuoteLine(line.text) && !isEmptyAfterBreak(state, line)
  return (isEmptyQuote && exitQuoteOnEnter(target)) || breakParagraph(target, prefix)
}

/**
 * What an empty line needs behind it that a break makes at a position: blank in front of the paragraph's next line it would
 * part two paragraphs, and in front of another block it would be no line of this one.
 */
function belowBrokenLine(state: EditorState, position: number): string {
  const {to} = state.doc.lineAt(position)
  if (position !== lineTextEnd(state, position) || state.sliceDoc(position, to).trim()) return ""
  const block = textAt(state, position)
  if (position < to || (block && block.to > to)) return "\\"
  return block?.node ? gapBelow(state, block.node) : ""
}

const footnoteDefinition = /^ {0,3}\[\^[^\]]+\]:/

/** Shift-Enter in the visual mode: a new line within the paragraph. */
export function visualShiftEnter(target: CommandTarget): boolean {
  if (isOff(target)) return false
  const {state} = target
  if (!state.selection.main.empty || settledMarks(state)) return replacingSelection(visualShiftEnter)(target)
  const code = codeContextAt(state)
  if (code) return code.inline ? replaceSelection(target, " ") : codeBlockEnter(target, code)
  // Blanks at its end would make text of a table's row.
  if (isWritingTable(state)) return replaceSelection(target, "\n")
  if (sourceRangeOf(state)) return false
  const {from} = state.selection.main
  const line = state.doc.lineAt(from)
  const inHeading = [...outward(nodeAt(state, from, -1))].some(isHeading)
  if (inHeading || emptyHeadingAt(state) || footnoteDefinition.test(line.text))
    return visualEnter(target) || replacingSelection(continueListOnEnter)(target)

  const allowsTag = isInlineHtmlTagAllowed(state.facet(syntaxOptionsFacet), "br")
  // A table's row is one line of the source.
  const isInRow =
    enclosing(state, from, -1, "TableHeader", "TableRow") && state.sliceDoc(from, line.to).trim()
  if (isInRow) return replaceSelection(target, allowsTag ? "<br>" : " ")

  const place = outsideMarksAt(state, from)
  const textStart = Math.min(ownTextStart(state, from), place)
  const before = state.sliceDoc(textStart, place).replace(/<br\s*\/?>/gi, "")
  // A break needs text before it; without any, only the tag makes an empty line.
  const isTag = !before.trim() && allowsTag
  const insert = isTag ? "<br>" : `  \n${continuationPrefix(state, from)}`
  const effects = isTag ? undefined : addHardBreak.of(place + 2)
  const below = isTag ? "" : belowBrokenLine(state, place)
  if (below)
    return insertStructure(target, {
      from: place,
      to: line.to,
      insert: insert + below,
      caret: place + insert.length,
      effects,
    })
  if (place === from) return replaceSelection(target, insert, effects)
  // What is typed next has the format still.
  const caret = place + insert.length + Math.max(0, from - place)
  return insertStructure(target, {from: place, insert, caret, effects})
}
