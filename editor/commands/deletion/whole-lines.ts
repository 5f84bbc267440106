import {EditorSelection, type EditorState, type Line, type StateCommand} from "@codemirror/state"
import {
  breakWidth,
  isBlankQuoteLine,
  isLocked,
  ownTextStart,
  rawLineStart,
  type TextRange,
  tableAround,
  textLineBeside,
} from "../../syntax"
import {type Leaf, leavesWithin} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {textAt} from "../replace/text-at"
import {deleteStructure} from "."
import {type Direction, deletionEvent} from "./delete"

/** The block on a line that begins the line or goes on there. */
const blockOn = (state: EditorState, {from, to}: Line) =>
  textAt(state, to) ?? leavesWithin(state, {from, to})[0]

/** A block that is there as a whole or not at all. */
export const isDrawnWhole = (state: EditorState, {kind, start}: Leaf) =>
  kind === "drawn" || tableAround(state, start + 1) !== undefined

/** Where a line's own text begins, as far as its block goes on there from the line above. */
function startOf(state: EditorState, line: Line, block: Leaf | undefined) {
  if (!block || block.start >= line.from) return Math.max(block?.from ?? 0, line.from)
  return block.kind === "raw" ? rawLineStart(state, block.node!, line) : ownTextStart(state, line.from)
}

/**
 * The lines from one position to another, each with its end and with blocks that are drawn as a whole. The last lines of
 * a longer text go with the break above them.
 */
export function linesAround(state: EditorState, from: number, to = from): TextRange {
  const {doc} = state
  const lineOf = (position: number, edge: "start" | "end") => {
    const line = doc.lineAt(position)
    const block = blockOn(state, line)
    return {block, line: block && isDrawnWhole(state, block) ? doc.lineAt(block[edge]) : line}
  }
  const [first, last] = [lineOf(from, "start"), lineOf(to, "end")]
  const next = last.line.number < doc.lines ? doc.line(last.line.number + 1) : undefined
  const start = startOf(state, first.line, first.block)
  if (next && last.block && last.block.end > last.line.to)
    return {from: start, to: startOf(state, next, last.block)}
  // Below the last item or heading, or above a picture or table, no line would take its place: its mark goes, too.
  const hasMark = first.block && first.block.start >= first.line.from && first.block.from > first.line.from
  const below = textLineBeside(doc, last.line, 1)
  const blockBelow = below && blockOn(state, below)
  if (hasMark && (!below || (blockBelow && isDrawnWhole(state, blockBelow)))) {
    const rest = textLineBeside(doc, first.line, -1)
    if (rest) return {from: rest.to - breakWidth(rest.text), to: last.line.to}
    if (!below) return {from: 0, to: doc.length}
  }
  const isRest =
    first.block?.kind === "text" && first.block.start < first.line.from && first.block.to <= last.line.to
  const above = first.line.number > 1 ? doc.line(first.line.number - 1) : undefined
  const isEnd = !next && above !== undefined && above.text.trim() !== ""
  if (!above || !(isRest || isEnd)) return {from: start, to: next?.from ?? last.line.to}
  return {from: above.to - breakWidth(above.text), to: last.line.to}
}

/** Where the last line of a selection is: not the one in front of which it ends. */
const lastPosition = (state: EditorState, {from, to}: TextRange) =>
  from < to && to === state.doc.lineAt(to).from ? to - 1 : to

/** Deletes the lines that the selection reaches. */
export const deleteLines: StateCommand = target => {
  const {state, dispatch} = target
  if (isLocked(state)) return false
  const {main} = state.selection
  const line = state.doc.lineAt(main.head)
  // With a blank line that is no paragraph of its own, all goes up to the next text.
  if (main.empty && isBlankQuoteLine(line.text) && !blockOn(state, line))
    return deleteStructure(target, 1, false)
  const lines = linesAround(state, main.from, lastPosition(state, main))
  dispatch(state.update(replacing(state, lines), {userEvent: "delete.line"}))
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
