import type {EditorState} from "@codemirror/state"
import {
  alertHeadOf,
  closestBlockquote,
  codeContextAt,
  deletionGapOf,
  draftFence,
  isBlankQuoteLine,
  isPendingRuleLine,
  nodeAt,
  outward,
  ownTextStart,
  textMarkOn,
} from "../../syntax"
import {drawnBlockBeside} from "../../visual"
import {blockEndingAt, gapBeside} from "../beside-block"
import {missingGaps} from "../empty-line"
import {continuationPrefix} from "../lists/items"
import {gapBelow, paragraphBreak} from "../paragraph-gaps"
import {insertedAtCaret, isTyping, visualFilter} from "./visual-filter"

/** What an empty line at the caret lacks for text on it to belong to the line alone. */
function missingOnLine(state: EditorState) {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.head)
  if (ranges.length > 1 || !main.empty || !isBlankQuoteLine(line.text)) return
  const code = codeContextAt(state)
  const start = code?.fenced ? ownTextStart(state, main.head) : 0
  const prefix = code?.fenced ? code.prefix.slice(start - line.from) : ""
  const {above, below} = missingGaps(state, main.head) ?? {above: "", below: ""}
  return prefix || above || below ? {line, above, prefix, below} : undefined
}

/**
 * What is typed on an empty line belongs where the line stands: to the code around it, behind what its quote or list
 * puts before each line, and else to a paragraph of its own, not to the text right above or below.
 */
export const ownLineFilter = visualFilter(transaction => {
  const {startState} = transaction
  if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
  // A line that has just lost its text gets new one in its place.
  if (deletionGapOf(startState)) return transaction
  const typed = insertedAtCaret(transaction)
  // A quote that is begun here has a rule of its own.
  const isText = typed && /^(?!>$)[^\S\n]*\S/.test(typed.text)
  const missing = isText ? missingOnLine(startState) : undefined
  if (!typed || !missing) return transaction

  const {line, above, prefix, below} = missing
  const selection = transaction.newSelection.main
  const shift = prefix.length + above.length
  return [
    transaction,
    {
      changes: [
        {from: line.from, insert: above},
        {from: typed.from, insert: prefix},
        {from: typed.to, insert: below},
      ],
      selection: {anchor: selection.anchor + shift, head: selection.head + shift},
      sequential: true,
    },
  ]
})

const blocks = /^(?:HorizontalRule|FencedCode|HTMLBlock|Table)$/

const lineBreak = /^<br\s*\/?>/i

/** What stands between a caret and the text behind a heading's mark or a footnote's label, unless the caret is in its name. */
function markBehind(state: EditorState, caret: number): string {
  const mark = textMarkOn(state, caret)
  const rest = mark && caret >= mark.from ? state.sliceDoc(caret, mark.to) : ""
  return /^(?:#*|(?:\[.*)?:)[ \t]*$/.test(rest) ? rest : ""
}

/**
 * Text typed right in front of a rule, code, HTML or a table goes above it: on their first line it would destroy them.
 * Words in front of a heading's mark or a footnote's label, or in it, go behind it.
 */
export const beforeBlockFilter = visualFilter(transaction => {
  const {startState, newSelection} = transaction
  const typed = isTyping(transaction) ? insertedAtCaret(transaction) : undefined
  if (!typed) return transaction
  const {head} = startState.selection.main
  const mark = markBehind(startState, head)
  const block = [...outward(nodeAt(startState, head, 1))].find(({name}) => blocks.test(name))
  const isBefore = mark || block?.from === head || drawnBlockBeside(startState, head, 1) !== undefined
  if (!isBefore || draftFence(startState) || isPendingRuleLine(startState, head)) return transaction
  const {from, to, text} = typed
  if (mark) {
    // Other signs make a quote, a list or a deeper heading of it.
    if (!/^[\p{L}\p{N}]/u.test(text)) return transaction
    const moved = [
      {from, insert: mark},
      {from: to, to: to + mark.length},
    ]
    const selection = {anchor: newSelection.main.head + mark.length}
    return [transaction, {changes: moved, selection, sequential: true}]
  }
  // A line that only makes room takes text like any other.
  if (lineBreak.test(startState.sliceDoc(head, head + 16))) return transaction
  const insert = paragraphBreak(continuationPrefix(startState, head))
  return [transaction, {changes: {from: to, insert}, selection: newSelection, sequential: true}]
})

/**
 * Text that comes right behind code, a formula or a rule, where pasting leaves the caret, goes below it: code would no
 * longer end there, but take in the rest of the note.
 */
export const behindBlockFilter = visualFilter(transaction => {
  const {startState, newSelection} = transaction
  if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
  const {head} = startState.selection.main
  if (draftFence(startState) || isPendingRuleLine(startState, head)) return transaction
  const typed = insertedAtCaret(transaction)
  // Other signs may still make a link of "[toc]".
  const block = typed && /^[^\S\n]*[^\s([:]/.test(typed.text) ? blockEndingAt(startState, head) : undefined
  if (!typed || !block) return transaction
  const above = gapBeside(startState, block)
  const {anchor} = newSelection.main
  return [
    transaction,
    {
      changes: [
        {from: typed.from, insert: above},
        {from: typed.to, insert: gapBelow(startState, block)},
      ],
      selection: {anchor: anchor + above.length},
      sequential: true,
    },
  ]
})

/**
 * Words typed right at the head of an alert are the first of its text. Beside the head they would make a plain quote of
 * the alert, but for a title, which begins with a blank.
 */
export const alertHeadFilter = visualFilter(transaction => {
  const {startState, newSelection} = transaction
  const typed = isTyping(transaction) ? insertedAtCaret(transaction) : undefined
  if (!typed || !/^[\p{L}\p{N}]/u.test(typed.text)) return transaction
  const {head} = startState.selection.main
  const quote = closestBlockquote(nodeAt(startState, head, -1))
  const mark = quote && alertHeadOf(startState, quote)
  if (!quote || !mark?.isAlone || (head !== mark.from && head !== mark.to)) return transaction

  const {doc} = startState
  const {number, to} = doc.lineAt(head)
  const isFree = (line: number) =>
    line > doc.lines || doc.line(line).from > quote.to || isBlankQuoteLine(doc.line(line).text)
  const prefix = continuationPrefix(startState, mark.from)
  // An empty line below waits for the text.
  const waits = number < doc.lines && doc.line(number + 1).to <= quote.to && isFree(number + 1)
  const room = waits && isFree(number + 2) ? doc.line(number + 1) : {from: to, to}
  const above = room.from === to ? `\n${prefix}` : prefix
  const below = isFree(number + 1) ? "" : `\n${prefix.trimEnd()}`
  return {
    changes: {from: room.from, to: room.to, insert: above + typed.text + below},
    selection: {anchor: room.from + above.length + newSelection.main.head - typed.from},
    scrollIntoView: true,
    userEvent: "input.type",
  }
})
