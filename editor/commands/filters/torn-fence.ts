/*
 * Puts back the parts of code fences that one replacement across lines took away. The blocks at
 * both ends of the replaced range are looked up in the old document, and their lost fence text is
 * cut from there. It goes in around the new text as a second change: the head in front of it, the
 * tail behind it, both at positions of the new document.
 */
import type {EditorState} from "@codemirror/state"
import {closingFence, codeContextAt} from "../../syntax"
import {visualFilter} from "./visual-filter"

/** The closed block of code that a position stands in or right behind. */
function closedBlockAt(state: EditorState, position: number) {
  // The second try, one position back, finds a block whose closing fence ends right at the
  // position.
  for (const side of [position, position - 1]) {
    const code = side < 0 ? undefined : codeContextAt(state, side)
    const closing = code?.fenced && closingFence(code.node)
    if (code && closing && position >= code.node.from && position <= closing.to)
      return {...code, start: code.node.from, end: closing.to}
  }
}

/**
 * Gives code its fences back when a selection that began or ended at them or outside was replaced. A single fence would
 * make code of everything that follows.
 */
export const tornFenceFilter = visualFilter(
  transaction => {
    const {startState, newDoc, newSelection} = transaction
    if (!transaction.docChanged) return transaction
    if (!transaction.isUserEvent("delete") && !transaction.isUserEvent("input")) return transaction
    const replaced: {from: number; to: number; start: number; end: number}[] = []
    transaction.changes.iterChanges((from, to, start, end) => replaced.push({from, to, start, end}))
    const [range] = replaced
    if (!range || range.from === range.to || replaced.length > 1) return transaction

    const {from, to, start, end} = range
    const before = closedBlockAt(startState, from)
    if (!startState.sliceDoc(from, to).includes("\n")) return transaction
    const after = closedBlockAt(startState, to)
    const line = newDoc.lineAt(end)
    const textBefore = newDoc.sliceString(newDoc.lineAt(start).from, end)
    const hasRest = newDoc.sliceString(end, line.to).trim() !== ""
    const apart = (prefix: string) => `\n${prefix.trimEnd()}\n${prefix}`

    // What goes back before the new text, and behind it.
    let head = ""
    let tail = ""
    // From the block's very start on, the opening fence is replaced as well, so no half of a pair
    // is left over.
    const isWithin = before && from > before.start && to > from
    const losesClosing = isWithin && from <= before.to && to > before.to
    if (isWithin && from < before.from) head = startState.sliceDoc(from, Math.min(to, before.from))
    // With "ab" in a block, then a blank line and "cd", deleting from "b" up to "d" brings back
    // the line break and closing fence. As "d" remains, a blank line then sets it apart from the
    // fence.
    if (losesClosing) tail = startState.sliceDoc(before.to, Math.min(to, before.end))
    if (isWithin && from > before.to && to > before.end) {
      head = startState.sliceDoc(from, before.end)
      if (hasRest || end > start) head += apart(before.prefix)
    }
    if (after && from <= after.start && to < after.end) {
      // An opening fence has to begin its line, so it needs a new one unless at most the quote or
      // list prefix stands before it.
      const isAlone = !head && !tail && ["", after.prefix.trim()].includes(textBefore.trim())
      if (!isAlone) tail += apart(after.prefix)
      tail += startState.sliceDoc(after.start, Math.min(to, after.from))
      if (to > after.to) tail += startState.sliceDoc(after.to, to)
    } else if (losesClosing && to > before.end && hasRest) tail += apart(before.prefix)
    if (!head && !tail) return transaction

    const changes = [
      {from: start, insert: head},
      {from: end, insert: tail},
    ]
    // The caret shifts by the head alone, so it stays at the new text, in front of the tail.
    return [
      transaction,
      {changes, selection: {anchor: newSelection.main.head + head.length}, sequential: true},
    ]
  },
  {whileComposing: true},
)
