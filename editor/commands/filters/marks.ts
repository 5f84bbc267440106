import {type EditorState, Transaction, type TransactionSpec} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isInlineHtmlTagAllowed} from "../../markdown"
import {deletionGapOf, emptyMarksOf, nodeAt, outward, syntaxOptionsFacet, type TextRange} from "../../syntax"
import {freeBlanks} from "../inline-markup/edge-blanks"
import {hiddenSourceAround} from "../inline-markup/hidden-source"
import {isEmphasisMark} from "../inline-markup/marks"
import {parsedAtCaret} from "../keys/parsed-text"
import {insertedAtCaret, isTextEdit, visualFilter} from "./visual-filter"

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
  const blanks = freeBlanks(left, waiting?.from ?? head)?.changes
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

/** Raised or lowered text around a caret: with a blank in it, its marks would be none. */
const scriptAround = (state: EditorState, caret: number) =>
  [...outward(nodeAt(state, caret))].find(
    ({name, from, to}) => /^Su(?:b|per)script$/.test(name) && from < caret && to > caret,
  )

/** A blank that is typed within raised or lowered text, with tags in the place of the marks. */
function blankInScript(state: EditorState, caret: number, blank: string): TransactionSpec | undefined {
  const script = scriptAround(state, caret)
  const tag = script?.name === "Subscript" ? "sub" : "sup"
  if (!script || !isInlineHtmlTagAllowed(state.facet(syntaxOptionsFacet), tag)) return
  const {from, to} = script
  return {
    changes: [
      {from, to: from + 1, insert: `<${tag}>`},
      {from: caret, insert: blank},
      {from: to - 1, to, insert: `</${tag}>`},
    ],
    selection: {anchor: caret + tag.length + 1 + blank.length},
  }
}

/** Where text goes that is put at a caret in or at the marks of a format, which it would destroy. */
function placeBeside(state: EditorState, caret: number, isBlank: boolean): number | undefined {
  const script = isBlank ? scriptAround(state, caret) : undefined
  if (script && caret === script.from + 1) return script.from
  if (script && caret === script.to - 1) return script.to
  const mark = nodeAt(state, caret, -1)
  // Only a picture's is of two signs.
  if (mark.name === "LinkMark" && mark.from < caret && mark.to > caret) return mark.from
  // Between a link's text and its address it is text.
  if (mark.name === "LinkMark" && mark.to === caret && state.sliceDoc(mark.from, caret) === "]") {
    const next = mark.nextSibling
    return next?.from === caret && /^(?:LinkMark|LinkLabel)$/.test(next.name) ? mark.from : undefined
  }
  // So is a tag's name; its attributes can be edited, but no letter can follow the last one.
  const isBehindAttributes = /^["']>$/.test(state.sliceDoc(caret - 1, caret + 1))
  const isEdited = !isBehindAttributes && hiddenSourceAround(state, {from: caret, to: caret}) !== undefined
  if (mark.name === "HTMLTag" && mark.to > caret && !isEdited) {
    const begins = state.sliceDoc(mark.from + 1, mark.from + 2) !== "/"
    return begins === isBlank ? mark.from : mark.to
  }
  if (!isEmphasisMark(mark)) return
  const opens = !mark.prevSibling
  if (mark.to > caret && mark.from < caret && !isBlank) return opens ? mark.to : mark.from
  // Beside a blank, marks would be none.
  if (!isBlank || (!opens && mark.to === caret)) return
  return opens ? outermost(mark, "prevSibling").from : outermost(mark, "nextSibling").to
}

/**
 * Where text goes that is put between marks that wait for some. With a blank beside them, those of bold text and the like
 * would be none.
 */
function placeWithin(state: EditorState, marks: TextRange, caret: number, isBlank: boolean): number {
  return isBlank && /^[*_~=^$]+$/.test(state.sliceDoc(marks.from, caret)) ? marks.from : caret
}

/** Puts text beside the marks in which a caret stands. Nothing where it may stay. */
function besideMarks(state: EditorState, caret: number, typed: string): TransactionSpec | undefined {
  const waiting = emptyMarksOf(state)
  const place = waiting
    ? placeWithin(state, waiting, caret, !typed.trim())
    : placeBeside(state, caret, /^[ \t]/.test(typed))
  if (place === undefined) return typed.trim() ? undefined : blankInScript(state, caret, typed)
  if (place === caret) return
  return {
    changes: {from: place, insert: typed},
    selection: {anchor: (waiting ? caret : place) + typed.length},
  }
}

/** Text put into the marks of a format goes beside them. Other signs change the marks, as who types them means it. */
export const besideMarksFilter = visualFilter(transaction => {
  const {startState} = transaction
  const typed = isTextEdit(transaction) ? insertedAtCaret(transaction)?.text : undefined
  if (!typed || !/^[\p{L}\p{N} \t][^\n]*$/u.test(typed)) return transaction
  const moved = besideMarks(startState, startState.selection.main.head, typed)
  const userEvent = transaction.annotation(Transaction.userEvent)
  return moved ? {...moved, scrollIntoView: true, userEvent} : transaction
})
