import {Transaction} from "@codemirror/state"
import {nodeAt} from "../../syntax"
import {isEmphasisMark} from "../inline-markup/marks"
import {isTextEdit, visualFilter} from "./visual-filter"

/** A blank put at the beginning of formatted text goes in front of it: right before a blank, its marks would be none. */
export const leadingBlankFilter = visualFilter(transaction => {
  const {startState, changes} = transaction
  const {head, empty} = startState.selection.main
  if (!transaction.docChanged || !empty || !isTextEdit(transaction)) return transaction
  let mark = nodeAt(startState, head, -1)
  if (mark.to !== head || mark.prevSibling || !isEmphasisMark(mark)) return transaction
  let typed = ""
  changes.iterChanges((from, to, _fromB, _toB, text) => {
    if (from === head && to === head) typed = text.toString()
  })
  if (!/^[ \t]+$/.test(typed)) return transaction
  // Marks right in front of it belong to formats around this one.
  for (let outer = mark.parent?.prevSibling; outer && !outer.prevSibling && isEmphasisMark(outer); ) {
    mark = outer
    outer = mark.parent?.prevSibling
  }
  const {from} = mark
  return {
    changes: {from, insert: typed},
    selection: {anchor: from + typed.length},
    scrollIntoView: true,
    userEvent: transaction.annotation(Transaction.userEvent),
  }
})
