/*
 * Takes an empty quoted line out of its innermost quote, for Enter and for Backspace. Both find
 * the caret and pass it to `exitQuote`, which dispatches what `exitQuoteChanges` works out: the
 * markers to cut on this line and, where they belong to it, on its neighbours. Nothing is
 * dispatched when it finds no reason to leave, and false lets another command have the key.
 */
import {isolateHistory} from "@codemirror/commands"
import type {ChangeSpec, EditorState, Line} from "@codemirror/state"
import {
  type BlankRun,
  blankRunAt,
  isBlankQuoteLine,
  isList,
  isListItem,
  isRawBlock,
  nodeAt,
  outward,
  quotePrefix,
  topNode,
} from "../../syntax"
import {bareQuotedContinuationLine} from "../lists/items"
import {type CommandTarget, editableCaret} from "../target"

/**
 * `> > ` splits into three parts, which makes a depth of 2.
 */
const quoteDepth = (prefix: string) => prefix.split(">").length - 1

/** The innermost quote marker of a line, with the blank after it. */
function lastMarker(line: Line) {
  const prefix = quotePrefix(line.text)
  // For `> > ` this is 2 to 4, so the outer marker stays.
  return {from: line.from + prefix.lastIndexOf(">"), to: line.from + prefix.length}
}

function isInQuote(state: EditorState, position: number, run: BlankRun | undefined) {
  let inItem = false
  for (const node of outward(nodeAt(state, position, -1))) {
    if (isRawBlock(node)) return false
    if (node.name === "Blockquote") return !inItem
    // An item met before the quote holds the line itself, so the quote around it is not the one to
    // leave. A blank run outside the list does not count as in the item.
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
  // Within one run the line below goes along only if `keepAt` differs between the two.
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
  const depth = quoteDepth(quotePrefix(line.text))
  if (!depth || !isBlankQuoteLine(line.text)) return
  const runAt = (number: number) => blankRunAt(state, topNode(state), number)
  const run = runAt(line.number)
  // Backspace declines while something follows the run, but Enter may split a quote.
  if ((!onEnter && run?.after) || !isInQuote(state, position, run)) return

  const {from, to} = lastMarker(line)
  const changes = [{from, to}]
  const neighbour = (number: number) => {
    if (number < 1 || number > state.doc.lines) return
    const other = state.doc.line(number)
    // A neighbour at another depth belongs to another quote and keeps its markers.
    return quoteDepth(quotePrefix(other.text)) === depth ? other : undefined
  }
  const above =
    onEnter && run?.keep && (depth === 1 || run.last === line.number) && neighbour(line.number - 1)
  let anchor = from
  if (above && run && takesLineAbove(run, runAt(above.number), above.number)) {
    const marker = lastMarker(above)
    changes.unshift(marker)
    // The cut above shifts the caret: in `> a`, `> `, `> |` the markers are at 4 to 6 and 7 to 9,
    // so the anchor goes from 7 to 5. A cut below needs no such step.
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
  // Enter has no such condition: it works anywhere on the empty line.
  if (caret !== line.to || bareQuotedContinuationLine(target.state, line.number)) return false
  return exitQuote(target, caret, false)
}
