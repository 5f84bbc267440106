import type {EditorState, TransactionSpec} from "@codemirror/state"
import {kindOf, markupsAround} from "./toggle"

/**
 * What a format's key does at the edge of text in that format: from inside the end it leaves, for plain text to follow;
 * from outside it enters, to go on in the format. Blanks just typed leave with the caret, since no format ends in one.
 */
export function leaveMarkup(state: EditorState, open: string, close: string): TransactionSpec | undefined {
  const {empty, head} = state.selection.main
  const kind = kindOf(open)
  if (!empty || !kind) return
  const markups = markupsAround(state, head, kind)
  const inside = markups.find(({innerFrom, innerTo}) => innerTo === head && innerFrom < head)
  const behind = markups.find(({to}) => to === head)
  const before = markups.find(({from}) => from === head)
  const anchor = inside?.to ?? behind?.innerTo ?? before?.innerFrom
  if (anchor !== undefined) return {selection: {anchor}, scrollIntoView: true, userEvent: "select"}

  const text = state.sliceDoc(state.doc.lineAt(head).from, head)
  const written = text.trimEnd()
  const start = written.lastIndexOf(open)
  const blanks = text.slice(written.length)
  if (markups.length || !blanks || start < 0 || !/^\S/.test(written.slice(start + open.length))) return
  if (state.sliceDoc(head, head + close.length) !== close) return
  return {
    changes: [
      {from: head - blanks.length, to: head},
      {from: head + close.length, insert: blanks},
    ],
    selection: {anchor: head + close.length},
    scrollIntoView: true,
    userEvent: "input.format",
  }
}
