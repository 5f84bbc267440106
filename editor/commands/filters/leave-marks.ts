import type {ChangeSpec, EditorState} from "@codemirror/state"
import {codeContextAt, emptiedItemGap, emptyMarksOf, nodeAt} from "../../syntax"
import {visualFilter} from "./visual-filter"

/** Marks that count as such only right beside text. */
const marks = "(\\*{1,3}|~~|==)"
const behindBlanks = /^(.*?)(?<![\s*~=])([ \t]+)$/
const closing = new RegExp(`^${marks}(?![*~=])`)
const opening = new RegExp(`${marks}$`)

/** Blanks that were left at the edge of formatted text at a caret go outside, where the formatting holds without them. */
function freeBlanks(state: EditorState, caret: number): ChangeSpec | undefined {
  const line = state.doc.lineAt(caret)
  const [before, after] = [line.text.slice(0, caret - line.from), line.text.slice(caret - line.from)]
  // A mark that is read as one needs no help.
  const isMark = (side: -1 | 1) =>
    /^(?:Emphasis|Strikethrough|Highlight)Mark$/.test(nodeAt(state, caret, side).name)
  if (isMark(-1) || isMark(1)) return
  const close = closing.exec(after)?.[1]
  const blanks = close && behindBlanks.exec(before)?.[2]
  if (
    close &&
    blanks &&
    /^\S/.test(before.slice(before.lastIndexOf(close) + close.length)) &&
    before.includes(close)
  )
    return [
      {from: caret - blanks.length, to: caret},
      {from: caret + close.length, insert: blanks},
    ]
  const open = opening.exec(before)?.[1]
  const lead = open && /^[ \t]+(?=\S)/.exec(after)?.[0]
  const end = open ? after.indexOf(open) : -1
  if (open && lead && end > lead.length && /\S/.test(after[end - 1]!))
    return [
      {from: caret - open.length, insert: lead},
      {from: caret, to: caret + lead.length},
    ]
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
  const waiting = emptyMarksOf(startState) ?? emptiedItemGap(startState)
  const isBesideBlank = /[ \t][*~=]|[*~=][ \t]/.test(startState.sliceDoc(Math.max(0, head - 1), head + 1))
  const changes =
    waiting ?? (isBesideBlank && !codeContextAt(startState, head) ? freeBlanks(startState, head) : undefined)
  return changes ? [transaction, {changes, sequential: true, userEvent: "input.format"}] : transaction
})
