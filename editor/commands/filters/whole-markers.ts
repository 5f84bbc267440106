import type {EditorState, Line, Transaction} from "@codemirror/state"
import {codeContextAt, lineContentStart, lineTextStart, type TextRange} from "../../syntax"
import {listItemAt} from "../lists/items"
import {isTextEdit, visualFilter} from "./visual-filter"

interface Replacement extends TextRange {
  /** What stays in front of the new text. */
  marker: string
}

/** Whether a line stands further in, within the item that begins on the other one. */
function isNested(state: EditorState, line: Line, outer: Line) {
  const item = listItemAt(state, outer.to)
  return item !== undefined && item.from >= outer.from && item.to >= line.to
}

/** What a selection covers for the user, who sees no markers: each goes or stays as a whole. */
function wholeRange(state: EditorState, from: number, to: number): Replacement | undefined {
  const {doc} = state
  const [first, last] = [doc.lineAt(from), doc.lineAt(to)]
  if (from === 0 && to === doc.length) return
  const hiddenEnd = lineContentStart(state, from)?.to ?? first.from
  const marker = from < hiddenEnd ? state.sliceDoc(from, Math.min(hiddenEnd, to)) : ""
  if (first.number === last.number) return marker ? {from, to: Math.max(to, hiddenEnd), marker} : undefined

  const textStart = lineTextStart(state, to)
  if (to > textStart) return marker ? {from, to, marker} : undefined
  // Whole lines: what follows keeps its own marker.
  if (from <= lineTextStart(state, from) && !isNested(state, last, first))
    return {from: first.from, to: textStart, marker: state.sliceDoc(last.from, textStart)}
  return {from, to: textStart, marker}
}

/** The stretch of text that an edit replaces, where it replaces one that holds the whole selection. */
function replacedSelection({startState, changes}: Transaction) {
  const {main, ranges} = startState.selection
  if (main.empty || ranges.length > 1) return
  const replaced: {from: number; to: number; end: number}[] = []
  changes.iterChanges((from, to, _fromB, end) => replaced.push({from, to, end}))
  const [only] = replaced
  return replaced.length === 1 && only!.from <= main.from && only!.to >= main.to ? only : undefined
}

/** Replacing a selection never leaves half a marker, nor a marker within the text, wherever the selection ends. */
export const wholeMarkersFilter = visualFilter(
  transaction => {
    const {startState, newSelection} = transaction
    const replaced = transaction.docChanged && isTextEdit(transaction) && replacedSelection(transaction)
    if (!replaced) return transaction
    const {from, to, end} = replaced
    // Where code begins or ends in between, its fences matter.
    if (codeContextAt(startState, from)?.node.from !== codeContextAt(startState, to)?.node.from)
      return transaction
    const whole = wholeRange(startState, from, to)
    if (!whole || (whole.from === from && whole.to === to && !whole.marker)) return transaction
    const shift = whole.from - from + whole.marker.length
    return [
      transaction,
      {
        changes: [
          {from: whole.from, to: from, insert: whole.marker},
          {from: end, to: end + whole.to - to},
        ],
        selection: {anchor: newSelection.main.head + shift},
        sequential: true,
      },
    ]
  },
  {whileComposing: true},
)
