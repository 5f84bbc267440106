import type {EditorState, TransactionSpec} from "@codemirror/state"
import {kindOf, markupsAround} from "./toggle"

/** Signs after which Chinese goes on without a blank. Beside a letter then, these marks would be none. */
const chineseSigns = /[\u3000-\u303f\uff00-\uffef“”‘’…—]+$/
const needsLetter = (kind: string) => /^(?:Emphasis|Strikethrough)$/.test(kind)

/** Lets the caret leave a format in which some text stays behind that was typed last: that goes outside. */
function leaveWith(head: number, length: number, close: string, text: string): TransactionSpec {
  return {
    changes: [
      {from: head - length, to: head},
      {from: head + close.length, insert: text},
    ],
    selection: {anchor: head + close.length},
    scrollIntoView: true,
    userEvent: "input.format",
  }
}

/**
 * What a format's key does at the edge of text in that format: from inside the end it leaves, for plain text to follow;
 * from outside it enters, to go on in the format. Signs just typed that no format can end in leave with the caret.
 */
export function leaveMarkup(state: EditorState, open: string, close: string): TransactionSpec | undefined {
  const {empty, head} = state.selection.main
  const kind = kindOf(open)
  if (!empty || !kind) return
  const markups = markupsAround(state, head, kind)
  const inside = markups.find(({innerFrom, innerTo}) => innerTo === head && innerFrom < head)
  const behind = markups.find(({to}) => to === head)
  const before = markups.find(({from}) => from === head)
  const text = state.sliceDoc(state.doc.lineAt(head).from, head)
  const signs = inside && needsLetter(kind) ? (chineseSigns.exec(text)?.[0] ?? "") : ""
  if (signs && head - signs.length > inside!.innerFrom) return leaveWith(head, signs.length, close, signs)
  const anchor = inside?.to ?? behind?.innerTo ?? before?.innerFrom
  if (anchor !== undefined) return {selection: {anchor}, scrollIntoView: true, userEvent: "select"}

  const written = text.replace(/[\s.,:!?\u3000-\u303f\uff00-\uffef“”‘’…—]+$/, "")
  const start = written.lastIndexOf(open)
  const last = text.slice(written.length)
  // Two asterisks are bold text, and none of italic.
  const run = /([*~])\1*$/.exec(written.slice(0, start + open.length))?.[0].length ?? 0
  if (open.length === 1 && run === 2) return
  if (markups.length || !last || start < 0 || !/^\S/.test(written.slice(start + open.length))) return
  if (state.sliceDoc(head, head + close.length) !== close) return
  return leaveWith(head, last.length, close, last)
}
