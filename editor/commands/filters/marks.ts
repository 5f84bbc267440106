import {syntaxTree} from "@codemirror/language"
import {type ChangeSpec, type EditorState, Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {breakWidth, codeContextAt, deletionGapOf, emptyMarksOf, lineContentStart, nodeAt} from "../../syntax"
import {isEmphasisMark} from "../inline-markup/marks"
import {parsedAtCaret} from "../keys/parsed-text"
import {isTextEdit, visualFilter} from "./visual-filter"

/** Marks that count as such only right beside text. */
const closing = /^(?:[*_~=]+|\$)/
const opening = /(?:[*_~=]+|\$)$/

/** Those of a formula are no nodes. */
const isMark = (state: EditorState, position: number, side: -1 | 1) => {
  const node = nodeAt(state, position, side)
  return isEmphasisMark(node) || node.name === "InlineMath"
}

/** How many signs of a line are read as marks. */
function countMarks(state: EditorState, position: number) {
  const {from, to} = state.doc.lineAt(position)
  let count = 0
  syntaxTree(state).iterate({
    from,
    to,
    enter({node}) {
      if (isEmphasisMark(node)) count += node.to - node.from
      else if (node.name === "InlineMath") count += 2
    },
  })
  return count
}

/** What could make marks of the signs beside a caret again, and where one of them would be then. */
function* attempts(state: EditorState, caret: number): Generator<{changes: ChangeSpec; mark: number}> {
  const line = state.doc.lineAt(caret)
  const [before, after] = [line.text.slice(0, caret - line.from), line.text.slice(caret - line.from)]
  const close = closing.exec(after)?.[0]
  const blanks = /[ \t]+$/.exec(before)?.[0]
  const isLineStart = line.number > 1 && caret === (lineContentStart(state, caret)?.to ?? line.from)
  if (close && isLineStart) {
    // The line that they ended has no more text.
    const above = state.doc.line(line.number - 1)
    const from = above.to - breakWidth(above.text)
    if (!after.slice(close.length).trim()) yield {changes: {from, to: caret}, mark: from}
  } else if (close && blanks) {
    const from = caret - blanks.length
    // Behind the last of them, others may begin.
    for (let length = close.length; length > 0; length--)
      yield {
        changes: [
          {from, to: caret},
          {from: caret + length, insert: blanks},
        ],
        mark: from,
      }
  }
  const open = opening.exec(before)?.[0] ?? ""
  const lead = /^[ \t]+(?=\S)/.exec(after)?.[0]
  if (!lead) return
  for (let length = open.length; length > 0; length--) {
    const from = caret - length
    yield {
      changes: [
        {from, insert: lead},
        {from: caret, to: caret + lead.length},
      ],
      mark: from + lead.length,
    }
  }
}

/** Blanks that were left at the edge of formatted text at a caret go outside, where the formatting holds without them. */
function freeBlanks(state: EditorState, caret: number): ChangeSpec | undefined {
  const isBesideBlank = /\s[*_~=$]|[*_~=$][ \t]/.test(state.sliceDoc(Math.max(0, caret - 1), caret + 1))
  if (!isBesideBlank || codeContextAt(state, caret)) return
  // A mark that is read as one needs no help.
  if (isMark(state, caret, -1) || isMark(state, caret, 1)) return
  let best: {changes: ChangeSpec; count: number} | undefined
  for (const {changes, mark} of attempts(state, caret)) {
    const after = parsedAtCaret(state.update({changes, filter: false}).state)
    const count = isMark(after, mark, 1) ? countMarks(after, mark) : 0
    if (count > (best?.count ?? 0)) best = {changes, count}
  }
  return best?.changes
}

/**
 * What was left for text to come is tidied up when the caret leaves it: marks without text between them go, and so does
 * an item's empty beginning; blanks that were typed last in formatted text move out.
 */
export const leaveMarksFilter = visualFilter(transaction => {
  const {startState, selection, docChanged} = transaction
  const {head, empty} = startState.selection.main
  if (docChanged || !selection || !empty || startState.readOnly || selection.main.head === head)
    return transaction
  const waiting = emptyMarksOf(startState) ?? deletionGapOf(startState)
  const left = waiting
    ? parsedAtCaret(startState.update({changes: waiting, filter: false}).state)
    : startState
  const blanks = freeBlanks(left, waiting?.from ?? head)
  const tidied = [waiting, blanks].filter(changes => changes !== undefined && changes !== null)
  return [transaction, ...tidied.map(changes => ({changes, sequential: true, userEvent: "input.format"}))]
})

/** Marks right before an opening one, or right behind a closing one, belong to formats around it: the last of them. */
function outermost(mark: SyntaxNode, side: "prevSibling" | "nextSibling"): SyntaxNode {
  let last = mark
  for (
    let next = mark.parent?.[side];
    next && !next[side] && isEmphasisMark(next);
    next = last.parent?.[side]
  )
    last = next
  return last
}

/** Where text goes that is put at a caret in or at the marks of a format, which it would destroy. */
function placeBeside(state: EditorState, caret: number, isBlank: boolean): number | undefined {
  const mark = nodeAt(state, caret, -1)
  // Between a link's text and its address it is text.
  if (mark.name === "LinkMark" && mark.to === caret && state.sliceDoc(mark.from, caret) === "]") {
    const next = mark.nextSibling
    return next?.from === caret && /^(?:LinkMark|LinkLabel)$/.test(next.name) ? mark.from : undefined
  }
  if (!isEmphasisMark(mark)) return
  const opens = !mark.prevSibling
  if (mark.to > caret && mark.from < caret && !isBlank) return opens ? mark.to : mark.from
  // Beside a blank, marks would be none.
  if (!isBlank || (!opens && mark.to === caret)) return
  return opens ? outermost(mark, "prevSibling").from : outermost(mark, "nextSibling").to
}

/** Text put into the marks of a format goes beside them. Other signs change the marks, as who types them means it. */
export const besideMarksFilter = visualFilter(transaction => {
  const {startState, changes} = transaction
  const {head, empty} = startState.selection.main
  if (!transaction.docChanged || !empty || !isTextEdit(transaction)) return transaction
  let typed = ""
  changes.iterChanges((from, to, _fromB, _toB, text) => {
    if (from === head && to === head && text.lines === 1) typed = text.toString()
  })
  if (!/^[\p{L}\p{N} \t]/u.test(typed)) return transaction
  const place = placeBeside(startState, head, /^[ \t]/.test(typed))
  if (place === undefined) return transaction
  return {
    changes: {from: place, insert: typed},
    selection: {anchor: place + typed.length},
    scrollIntoView: true,
    userEvent: transaction.annotation(Transaction.userEvent),
  }
})
