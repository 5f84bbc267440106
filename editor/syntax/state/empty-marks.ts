import {type EditorState, StateField, type Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {markContentRange, nodeAt, outward, type TextRange} from "../nodes"

/** The marks that a command has just put around the caret, or in the place of others that waited there. */
function insertedMarks({changes, newSelection}: Transaction, waiting: TextRange | null): TextRange | null {
  const {head} = newSelection.main
  let marks: TextRange | null = null
  changes.iterChanges((fromA, toA, from, to, text) => {
    const isNew = fromA === toA || (fromA === waiting?.from && toA === waiting.to)
    if (isNew && from < head && to > head && text.lines === 1) marks = {from, to}
  })
  return marks
}

/** What stands between a node's marks. */
function textBetweenMarks(node: SyntaxNode): TextRange {
  // A formula's are no nodes.
  if (node.name === "InlineMath") return {from: node.from + 1, to: node.to - 1}
  const [open, close] = node.getChildren("LinkMark")
  return node.name === "Link" && open && close ? {from: open.to, to: close.from} : markContentRange(node)
}

/** The marks whose text has just been deleted, but for blanks. */
function emptiedMarks({changes, startState}: Transaction): TextRange | null {
  let marks: TextRange | null = null
  changes.iterChanges((from, to, _fromB, _toB, text) => {
    if (text.length || from === to) return
    // With the marks right around them.
    let emptied = {from, to}
    for (const node of outward(nodeAt(startState, from, 1))) {
      if (node.from >= emptied.from || node.to <= emptied.to) continue
      const inner = textBetweenMarks(node)
      const isAround = inner.from <= emptied.from && inner.to >= emptied.to
      const left = startState.sliceDoc(inner.from, emptied.from) + startState.sliceDoc(emptied.to, inner.to)
      const isText = isAround && /^ *$/.test(left)
      if (!isText || inner.from === node.from || inner.to === node.to) break
      emptied = node
    }
    if (emptied.from < from) marks = {from: changes.mapPos(emptied.from), to: changes.mapPos(emptied.to)}
  })
  return marks
}

const movedMarks = ({from, to}: TextRange, {changes}: Transaction): TextRange => ({
  from: changes.mapPos(from, 1),
  to: changes.mapPos(to, -1),
})

/** A pair of marks with only the caret between them: it waits for text, and reads as nothing else meanwhile. */
export const emptyMarksField = StateField.define<TextRange | null>({
  create: () => null,
  update(value, transaction) {
    const {changes, newSelection} = transaction
    if (transaction.isUserEvent("input.format")) return insertedMarks(transaction, value)
    if (value && !changes.touchesRange(value.from + 1, value.to - 1)) {
      const {main} = newSelection
      const moved = movedMarks(value, transaction)
      return main.empty && main.head > moved.from && main.head < moved.to ? moved : null
    }
    return transaction.isUserEvent("delete") ? emptiedMarks(transaction) : null
  },
})

export const emptyMarksOf = (state: EditorState) => state.field(emptyMarksField, false) ?? null
