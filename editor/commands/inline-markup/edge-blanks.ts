import {syntaxTree} from "@codemirror/language"
import type {ChangeSpec, EditorState, TransactionSpec} from "@codemirror/state"
import {
  breakWidth,
  codeContextAt,
  isTextBlock,
  nodeAt,
  outward,
  ownTextStart,
  waitingMarks,
} from "../../syntax"
import {parsedAtCaret} from "../keys/parsed-text"
import {isEmphasisMark} from "./marks"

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

interface Attempt {
  changes: ChangeSpec
  /** Where one of the marks would be then. */
  mark: number
  /** Outside of them. */
  caret: number
}

/** Marks at the start of a line go to the end of the one above, and those at the end of a line to the next one's start. */
function* acrossLines(state: EditorState, caret: number): Generator<Attempt> {
  const line = state.doc.lineAt(caret)
  const [before, after] = [line.text.slice(0, caret - line.from), line.text.slice(caret - line.from)]
  const block = [...outward(nodeAt(state, caret, after ? 1 : -1))].find(isTextBlock)
  const [close] = closing.exec(after) ?? [""]
  if (close && block && block.from < line.from && caret === ownTextStart(state, caret)) {
    const above = state.doc.line(line.number - 1)
    const from = above.to - breakWidth(above.text)
    const end = caret + close.length
    const [blanks] = /^[ \t]*/.exec(after.slice(close.length))!
    // A line without more text goes with them.
    yield end + blanks.length === line.to
      ? {changes: {from, to: caret}, mark: from, caret: from + close.length}
      : {
          changes: [
            {from, insert: close},
            {from: caret, to: end + blanks.length},
          ],
          mark: from,
          caret: end,
        }
  }
  const [open] = opening.exec(before) ?? [""]
  if (open && block && block.to > line.to && after.length === breakWidth(line.text)) {
    const from = caret - open.length
    const next = ownTextStart(state, line.to + 1)
    yield from === ownTextStart(state, from)
      ? {changes: {from: caret, to: next}, mark: from, caret: from}
      : {
          changes: [
            {from, to: caret},
            {from: next, insert: open},
          ],
          mark: next - open.length,
          caret: from,
        }
  }
}

/** Marks go to the other side of the blanks between them and their text. */
function* acrossBlanks(state: EditorState, caret: number): Generator<Attempt> {
  const line = state.doc.lineAt(caret)
  const own = ownTextStart(state, caret)
  // A mark in front of a blank can read as an item's marker.
  const start = own <= caret ? own - line.from : 0
  const [before, after] = [line.text.slice(start, caret - line.from), line.text.slice(caret - line.from)]
  const [close] = closing.exec(after) ?? [""]
  const blanks = /[ \t]+$/.exec(before)?.[0]
  const from = caret - (blanks?.length ?? 0)
  // Behind the last of them, others may begin.
  for (let length = blanks ? close.length : 0; length > 0; length--)
    yield {
      changes: [
        {from, to: caret},
        {from: caret + length, insert: blanks},
      ],
      mark: from,
      caret: caret + length,
    }
  const [open] = opening.exec(before) ?? [""]
  const lead = /^[ \t]+(?=\S)/.exec(after)?.[0]
  for (let length = lead ? open.length : 0; length > 0; length--) {
    const from = caret - length
    yield {
      changes: [
        {from, insert: lead},
        {from: caret, to: caret + lead!.length},
      ],
      mark: from + lead!.length,
      caret: from + lead!.length,
    }
  }
}

/** Blanks that were left at the edge of formatted text at a caret go outside, where the formatting holds without them. */
export function freeBlanks(state: EditorState, caret: number): Attempt | undefined {
  const isBesideBlank = /\s[*_~=$]|[*_~=$][\s\\]/.test(state.sliceDoc(Math.max(0, caret - 1), caret + 1))
  if (!isBesideBlank || codeContextAt(state, caret)) return
  // A mark that is read as one needs no help.
  if (isMark(state, caret, -1) || isMark(state, caret, 1)) return
  let best: Attempt | undefined
  let most = 0
  for (const attempt of [...acrossLines(state, caret), ...acrossBlanks(state, caret)]) {
    const {changes, mark} = attempt
    const after = parsedAtCaret(state.update({changes, filter: false}).state)
    const count = isMark(after, mark, 1) ? countMarks(after, mark) : 0
    if (count <= most) continue
    best = attempt
    most = count
  }
  return best
}

/** What a break at a caret first does there: marks that wait for text go, and blanks at the edge of a format go outside. */
export function settledMarks(state: EditorState): TransactionSpec | undefined {
  const {empty, head} = state.selection.main
  if (!empty) return
  const marks = waitingMarks(state)
  if (marks) return {changes: marks, selection: {anchor: marks.from}}
  const blanks = freeBlanks(state, head)
  return blanks && {changes: blanks.changes, selection: {anchor: blanks.caret}}
}
