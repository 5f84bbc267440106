// Moving within a line, and from its text to that of the next one.
import {EditorSelection} from "@codemirror/state"
import {Direction, type EditorView} from "@codemirror/view"
import {
  clampCaretToContent,
  enclosing,
  isComposing,
  isTextEdge,
  lineContentStart,
  lineTextEnd,
  lineTextStart,
  outermostFormatAt,
  ownTextStart,
  sourceRangeOf,
  visualModeFacet,
} from "../../syntax"
import {foldAt} from "../../visual"
import {wordEdge} from "../deletion/within-line"

const isOff = ({state}: EditorView) =>
  !state.facet(visualModeFacet) ||
  isComposing(state) ||
  sourceRangeOf(state) !== null ||
  state.selection.ranges.length > 1

/** Where the caret's line begins to be text that shows, or ends. */
function textEdge({state}: EditorView, direction: -1 | 1) {
  const {head} = state.selection.main
  return direction > 0 ? lineTextEnd(state, head) : ownTextStart(state, head)
}

/** Whether a caret stands where its line's text begins (direction -1) or ends. */
export const isAtTextEdge = (view: EditorView, direction: -1 | 1) =>
  view.state.selection.main.empty && view.state.selection.main.head === textEdge(view, direction)

function moveTo({state, dispatch}: EditorView, head: number, extend: boolean): true {
  const {anchor} = state.selection.main
  const range = extend ? EditorSelection.range(anchor, head) : EditorSelection.cursor(head)
  dispatch({selection: EditorSelection.create([range]), scrollIntoView: true, userEvent: "select"})
  return true
}

/** To the text of the next line, over all that doesn't show between. */
function stepToNextLine(view: EditorView, direction: -1 | 1, extend: boolean): true {
  const {state} = view
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  const fold = foldAt(state, direction < 0 ? line.from - 1 : line.to + 1)
  const next = direction < 0 ? (fold?.from ?? line.from) - 1 : (fold?.to ?? line.to) + 1
  if (next < 0 || next > state.doc.length) return true
  return moveTo(view, clampCaretToContent(state, next, head), extend)
}

/** From the edge of a line's text the next step leads to that of the next line. */
export const stepOverEdge =
  (direction: -1 | 1, extend: boolean) =>
  (view: EditorView): boolean => {
    const {state} = view
    const {head, empty} = state.selection.main
    if (isOff(view) || (!extend && !empty) || head !== textEdge(view, direction)) return false
    return stepToNextLine(view, direction, extend)
  }

/** To the end of a word, over marks that don't show. */
export const stepOverWord =
  (direction: -1 | 1, extend: boolean) =>
  (view: EditorView): boolean => {
    const {state} = view
    const {head, empty} = state.selection.main
    if (isOff(view) || (!extend && !empty) || view.textDirectionAt(head) !== Direction.LTR) return false
    const edge = wordEdge(state, head, direction)
    if (edge !== undefined) return moveTo(view, edge, extend)
    // Only marks are left on this side.
    const format = outermostFormatAt(state, head, direction)
    const isLast = format && isTextEdge(state, direction < 0 ? format.from : format.to, direction)
    return isLast === true && stepToNextLine(view, direction, extend)
  }

/** Where the text of a row's first cell begins (direction -1), or that of its last one ends, in a table that shows its bars. */
function rowEdge({state}: EditorView, direction: -1 | 1): number | undefined {
  const {from, to, text} = state.doc.lineAt(state.selection.main.head)
  if (!enclosing(state, to, -1, "TableHeader", "TableRow")) return
  const start = ownTextStart(state, from)
  if (direction < 0) return start + /^(?:\|[ \t]*)?/.exec(text.slice(start - from))![0].length
  return to - (/[ \t]*(?<!\\)\|[ \t]*$/.exec(text)?.[0].length ?? 0)
}

/**
 * Home goes to where the line's text begins. From there a second one goes on to a mark that shows, as a heading's does;
 * markers that don't show are never selected.
 */
export const toTextStart =
  (extend: boolean) =>
  (view: EditorView): boolean => {
    if (isOff(view)) return false
    const {state} = view
    const {main} = state.selection
    const start = rowEdge(view, -1) ?? lineTextStart(state, main.head)
    if (main.head <= start) return main.head === lineContentStart(state, main.head)?.to
    return view.moveToLineBoundary(main, false).head < start && moveTo(view, start, extend)
  }

/**
 * End goes to the end of the line that shows; a second one behind the bar that ends a table's row. Where a link's source
 * wraps between its parts, that is the end of its text, or of the link where no more text follows.
 */
export const toTextEnd =
  (extend: boolean) =>
  (view: EditorView): boolean => {
    if (isOff(view)) return false
    const {state} = view
    const {head} = view.moveToLineBoundary(state.selection.main, true)
    const cellEnd = rowEdge(view, 1)
    if (cellEnd !== undefined && state.selection.main.head < cellEnd && head > cellEnd)
      return moveTo(view, cellEnd, extend)
    if (state.sliceDoc(head - 1, head + 1) !== "](") return false
    const link = outermostFormatAt(state, head, 1)
    const isLast = link !== undefined && isTextEdge(state, link.to, 1)
    return moveTo(view, isLast ? link.to : head - 1, extend)
  }
