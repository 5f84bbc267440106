import {EditorSelection, type EditorState, type StateCommand} from "@codemirror/state"
import {isLocked, rawLineStart, type TextRange} from "../../syntax"
import {leavesWithin} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {type Direction, deletionEvent} from "./delete"

/** The line of a position with its end, and with it a block that is one line. */
export function lineAround(state: EditorState, position: number): TextRange {
  const {doc} = state
  const line = doc.lineAt(position)
  const next = line.number < doc.lines ? doc.line(line.number + 1) : undefined
  const [leaf] = leavesWithin(state, {from: line.from, to: line.to})
  if (!leaf) return {from: line.from, to: next?.from ?? line.to}
  const ownStart = leaf.node && leaf.kind === "raw" ? rawLineStart(state, leaf.node, line) : line.from
  const from = Math.max(leaf.from, ownStart)
  if (next && leaf.end > line.to) {
    const nextStart = leaf.node && leaf.kind === "raw" ? rawLineStart(state, leaf.node, next) : next.from
    return {from, to: nextStart}
  }
  return {from, to: next?.from ?? line.to}
}

/** Where the last line of a selection is: not the one in front of which it ends. */
const lastPosition = (state: EditorState, {from, to}: TextRange) =>
  from < to && to === state.doc.lineAt(to).from ? to - 1 : to

/** Deletes the lines that the selection reaches. */
export const deleteLines: StateCommand = ({state, dispatch}) => {
  if (isLocked(state)) return false
  const {main} = state.selection
  const {from} = lineAround(state, main.from)
  const {to} = lineAround(state, lastPosition(state, main))
  dispatch(state.update(replacing(state, {from, to}), {userEvent: "delete.line"}))
  return true
}

/** The same for lines of nothing but code, each with one line break. */
export const deleteCodeLines: StateCommand = ({state, dispatch}) => {
  const {doc} = state
  const changes = state.changes(
    state.selection.ranges.map(range => {
      const start = doc.lineAt(range.from).from
      const end = doc.lineAt(lastPosition(state, range)).to
      return end < doc.length ? {from: start, to: end + 1} : {from: Math.max(0, start - 1), to: end}
    }),
  )
  const ranges = state.selection.ranges.map(({from}) => EditorSelection.cursor(changes.mapPos(from, 1)))
  const selection = EditorSelection.create(ranges, state.selection.mainIndex)
  dispatch(state.update({changes, selection, scrollIntoView: true, userEvent: "delete.line"}))
  return true
}

/** Deletes code from the caret to an end of its line; there, the line break. */
export const deleteCodeToLineEdge =
  (direction: Direction): StateCommand =>
  ({state, dispatch}) => {
    const {from, to, head, empty} = state.selection.main
    const line = state.doc.lineAt(head)
    const edge = direction < 0 ? line.from : line.to
    const end = Math.max(0, Math.min(state.doc.length, edge === head ? head + direction : edge))
    const changes = empty ? {from: Math.min(head, end), to: Math.max(head, end)} : {from, to}
    dispatch(state.update({changes, scrollIntoView: true, userEvent: deletionEvent(direction)}))
    return true
  }
