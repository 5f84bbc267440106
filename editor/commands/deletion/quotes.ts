// Backspace and Delete on the blank lines between blocks, in and out of quotes.
import {isolateHistory} from "@codemirror/commands"
import type {ChangeSpec, EditorState, Line} from "@codemirror/state"
import {
  adjacentSibling,
  alertHeadOf,
  type BlankRun,
  blankRunAt,
  closestBlockquote,
  codeContextAt,
  enclosing,
  isBlankQuoteLine,
  isList,
  isListItem,
  isRawBlock,
  nodeAt,
  outward,
  ownTextStart,
  quoteAround,
  quoteDepthOf,
  quotePrefix,
  sameQuotePrefix,
  textLineBeside,
  topLevelBlock,
} from "../../syntax"
import {bareQuotedContinuationLine} from "../lists/items"
import {type CommandTarget, editableCaret, firstOf} from "../target"
import {type Direction, deleteText} from "./delete"

interface LineEnd {
  target: CommandTarget
  state: EditorState
  /** The caret's line, at whose end the caret is. */
  line: Line
  run: BlankRun | undefined
}

const isBareQuoteLine = (text: string) => text !== "" && quotePrefix(text) === text

/** The line of a list's text above a blank line at the end of the quote that holds the list. */
function quotedListLineAbove(
  state: EditorState,
  line: Line,
  prefix: string,
  run: BlankRun | undefined,
): Line | undefined {
  let above = state.doc.line(line.number - 1)
  if (sameQuotePrefix(above.text, prefix)) {
    if (above.number === 1 || run?.keepAt(above.number)) return
    above = state.doc.line(above.number - 1)
  }
  if (isBlankQuoteLine(above.text)) return
  const quote = closestBlockquote(nodeAt(state, line.to, -1))
  if (!quote) return
  for (const node of outward(nodeAt(state, above.from + above.text.trimEnd().length, -1))) {
    if (node.name === "Blockquote" || isRawBlock(node)) return
    if (isListItem(node)) return closestBlockquote(node.parent)?.from === quote.from ? above : undefined
  }
}

/** Backspace on an empty line of a quote. */
function deleteQuotedLine({target, state, line, run}: LineEnd): boolean {
  if (line.number === 1 || !isBareQuoteLine(line.text)) return false
  const {doc} = state
  const prefix = quotePrefix(line.text)
  if (run?.after && !run.inList) {
    const both = line.number > 2 && sameQuotePrefix(doc.line(line.number - 1).text, prefix)
    return deleteText(target, -1, {from: doc.line(line.number - (both ? 2 : 1)).to, to: line.to, alone: true})
  }
  const listLine = run?.after ? undefined : quotedListLineAbove(state, line, prefix, run)
  if (!listLine) return false
  const next = run?.last === line.number + 1 ? doc.line(run.last) : undefined
  const takesNext =
    next && !(run?.keepAt(line.number) && run.keepAt(next.number)) && sameQuotePrefix(next.text, prefix)
  return deleteText(target, -1, {
    from: listLine.to,
    to: takesNext ? next.to : line.to,
    caret: listLine.to,
    alone: true,
  })
}

/** Delete on an empty one-line quote above a paragraph: the quote becomes an empty line. */
function deleteEmptyQuote({target, state, line}: LineEnd): boolean {
  const marker = /^([ \t]{0,3})>[ \t]?(?=\s*$)/.exec(line.text)
  if (!marker) return false
  const end = line.from + marker[0].length
  const quote = topLevelBlock(nodeAt(state, end, -1))
  if (quote.name !== "Blockquote" || quote.from < line.from || quote.to > line.to) return false
  if (adjacentSibling(quote, 1)?.name !== "Paragraph") return false
  const from = line.from + marker[1]!.length
  return deleteText(target, 1, {from, to: end, caret: line.to - (end - from), alone: true})
}

/** Backspace on the second of two empty lines below a quote's text: what Enter makes there. */
function deleteLinesBelowQuote({target, state, line}: LineEnd): boolean {
  if (line.number < 3 || !/^[ \t>]*$/.test(line.text.slice(0, 256))) return false
  const between = state.doc.line(line.number - 1)
  const above = state.doc.line(line.number - 2)
  const prefix = quoteAround(above.text)
  const isSeparated =
    prefix && sameQuotePrefix(between.text, prefix) && !line.text.slice(quotePrefix(line.text).length).trim()
  if (!isSeparated || !prefix.startsWith(line.text)) return false
  const container = enclosing(state, above.to, -1, "Blockquote", "ListItem", "FencedCode", "HTMLBlock")
  const code = codeContextAt(state, Math.max(above.from, above.to - 1))
  if (container?.name !== "Blockquote" || (code && !code.inline)) return false
  return deleteText(target, -1, {from: above.to, to: line.to, alone: true})
}

/** Backspace on an empty line between two blocks: takes a pair of line breaks. */
function deleteEmptyLine({target, state, line, run}: LineEnd): boolean {
  if (line.length || !run || run.inList) return false
  const from = line.from - 2
  let to = line.from
  if (from < 0 || state.sliceDoc(from, to) !== "\n\n") return false
  const {before, after} = run
  if (before?.name === "Blockquote" && after?.name === "Paragraph" && after.from - before.to < 4) to--

  let caret = from
  if (before) {
    const isText = /^(?:Paragraph|Blockquote|ListItem)$/.test(before.name)
    if (isText && before.to === from - 1 && !run.keepAt(state.doc.lineAt(from).number)) caret = before.to
    const fence = enclosing(state, from, -1, "FencedCode")
    if (fence?.to === from) caret = codeContextAt(state, fence.from)?.to ?? from
  }
  return deleteText(target, -1, {from, to, caret, alone: true})
}

/** Delete on an empty line takes it away, with the blank line that sets it apart, and goes to the text below. */
function deleteLineForward({target, state, line}: LineEnd): boolean {
  const {doc} = state
  if (!isBlankQuoteLine(line.text)) return false
  const isSetApart = line.number + 1 < doc.lines && isBlankQuoteLine(doc.line(line.number + 1).text)
  const next = line.number + (isSetApart ? 2 : 1)
  // Behind the last text there is nothing that shows.
  if (next > doc.lines || (next === doc.lines && isBlankQuoteLine(doc.line(next).text))) return true
  const {from} = doc.line(next)
  const textStart = ownTextStart(state, from)
  return deleteText(target, 1, {from: line.from, to: from, caret: line.from + textStart - from, alone: true})
}

/**
 * Backspace on an empty line right below the head of an alert, which takes no text: the line goes, and with the last one
 * the alert.
 */
export function deleteLineBelowAlertHead(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const {doc} = state
  const line = doc.lineAt(caret)
  const above = isBlankQuoteLine(line.text) ? textLineBeside(doc, line, -1) : undefined
  const quote = above && closestBlockquote(nodeAt(state, above.to, -1))
  const isBelowHead = quote && quote.from >= above.from && alertHeadOf(state, quote)?.isAlone
  const isInAlert = quote && quote.to >= line.from && above.number >= line.number - 2
  if (!isBelowHead || !isInAlert) return false
  const below = textLineBeside(doc, line, 1)
  if (!below || below.from > quote.to)
    return deleteText(target, -1, {from: quote.from, to: Math.max(quote.to, line.to), alone: true})
  const textStart = ownTextStart(state, below.from)
  const {from} = doc.line(above.number + 1)
  return deleteText(target, -1, {from, to: below.from, caret: from + textStart - below.from, alone: true})
}

const rules = {
  backspace: firstOf(deleteQuotedLine, deleteLinesBelowQuote, deleteEmptyLine),
  delete: firstOf(deleteEmptyQuote, deleteLineForward),
}

/** Backspace and Delete at the end of a blank line, between blocks and at the edges of quotes. */
export const deleteAtQuoteBoundary =
  (direction: Direction) =>
  (target: CommandTarget): boolean => {
    const caret = editableCaret(target)
    if (caret === undefined) return false
    const {state} = target
    const line = state.doc.lineAt(caret)
    if (caret !== line.to) return false
    const run = blankRunAt(state, line.number)
    return rules[direction < 0 ? "backspace" : "delete"]({target, state, line, run})
  }

/** The innermost quote marker of a line, with the blank after it. */
function lastMarker(line: Line) {
  const prefix = quotePrefix(line.text)
  return {from: line.from + prefix.lastIndexOf(">"), to: line.from + prefix.length}
}

function isInQuote(state: EditorState, position: number, run: BlankRun | undefined) {
  let inItem = false
  for (const node of outward(nodeAt(state, position, -1))) {
    if (isRawBlock(node)) return false
    if (node.name === "Blockquote") return !inItem
    if (isListItem(node) && (!run || run.inList)) inItem = true
  }
  return false
}

/** Whether the blank line above shows as one with this line, so that both have to leave the quote. */
function takesLineAbove(run: BlankRun, above: BlankRun | undefined, aboveNumber: number) {
  if (!above || above.keepAt(aboveNumber)) return false
  if (above.first === run.first && above.last === run.last) return true
  return above.inList && aboveNumber === run.first && isList(run.before)
}

function takesLineBelow(
  run: BlankRun | undefined,
  line: Line,
  below: BlankRun | undefined,
  belowNumber: number,
) {
  if (!below || below.inList) return false
  if (run && below.first === run.first && below.last === run.last)
    return below.keepAt(belowNumber) !== run.keepAt(line.number)
  const {before} = below
  const followsEmptyParagraph =
    before?.name === "Paragraph" && before.from === before.to && before.to === line.to
  return followsEmptyParagraph && below.first === belowNumber && !below.keepAt(belowNumber)
}

/** Takes an empty line, and the blank lines that belong to it, out of the innermost quote. */
function exitQuoteChanges(
  state: EditorState,
  position: number,
  onEnter = false,
): {changes: ChangeSpec[]; anchor: number} | undefined {
  const line = state.doc.lineAt(position)
  const depth = quoteDepthOf(quotePrefix(line.text))
  if (!depth || !isBlankQuoteLine(line.text)) return
  const runAt = (number: number) => blankRunAt(state, number)
  const run = runAt(line.number)
  if ((!onEnter && run?.after) || !isInQuote(state, position, run)) return

  const {from, to} = lastMarker(line)
  const changes = [{from, to}]
  const neighbour = (number: number) => {
    if (number < 1 || number > state.doc.lines) return
    const other = state.doc.line(number)
    return quoteDepthOf(quotePrefix(other.text)) === depth ? other : undefined
  }
  const above =
    onEnter && run?.keep && (depth === 1 || run.last === line.number) && neighbour(line.number - 1)
  let anchor = from
  if (above && run && takesLineAbove(run, runAt(above.number), above.number)) {
    const marker = lastMarker(above)
    changes.unshift(marker)
    anchor -= marker.to - marker.from
  }
  const below = neighbour(line.number + 1)
  if (below && takesLineBelow(run, line, runAt(below.number), below.number)) changes.push(lastMarker(below))
  return {changes, anchor}
}

/** Takes the caret's empty line out of the innermost quote, as an undo step of its own. */
function exitQuote({state, dispatch}: CommandTarget, caret: number, onEnter: boolean): boolean {
  const exit = exitQuoteChanges(state, caret, onEnter)
  if (!exit) return false
  dispatch(
    state.update({
      changes: exit.changes,
      selection: {anchor: exit.anchor},
      scrollIntoView: true,
      userEvent: onEnter ? "input" : "delete.backward",
      annotations: isolateHistory.of("full"),
    }),
  )
  return true
}

/** Enter on an empty quote line. */
export function exitQuoteOnEnter(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  return caret !== undefined && exitQuote(target, caret, true)
}

/** Backspace at the end of an empty quote line. */
export function exitEmptyQuoteLine(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const line = target.state.doc.lineAt(caret)
  if (caret !== line.to || bareQuotedContinuationLine(target.state, line.number)) return false
  return exitQuote(target, caret, false)
}

/** Whether the caret stands between a quote marker and text: Backspace then must leave the marker alone. */
export function isAfterQuoteMarker(target: CommandTarget): boolean {
  const caret = editableCaret(target)
  if (caret === undefined) return false
  const {state} = target
  const line = state.doc.lineAt(caret)
  const marker = />[ \t]?$/.exec(line.text.slice(0, caret - line.from))
  if (!marker || !line.text.slice(caret - line.from).trim()) return false
  const end = line.from + marker.index + 1
  const node = nodeAt(state, end, -1)
  return node.name === "QuoteMark" && node.to === end
}
