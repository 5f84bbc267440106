// Moving by the lines that the user sees.
import {EditorSelection, type SelectionRange} from "@codemirror/state"
import type {EditorView, Rect} from "@codemirror/view"
import {
  codeContextAt,
  isComposing,
  isDragging,
  isLocked,
  nodeAt,
  outward,
  sourceRangeOf,
  visualModeFacet,
} from "../../syntax"
import {goalColumnOf, setVisualLineMoveOrigin, visualLineMoveOrigin} from "../../visual"
import {movedCaret} from "../filters/caret"

const caretWithGoal = ({head, assoc, bidiLevel}: SelectionRange, goal: number) =>
  EditorSelection.cursor(head, assoc, bidiLevel ?? undefined, goal)

/** ArrowDown in a heading, whose marks appear and disappear with the caret. */
export function headingArrowDown(view: EditorView): boolean {
  const {main, ranges} = view.state.selection
  if (!view.state.facet(visualModeFacet) || isLocked(view.state)) return false
  if (!main.empty || ranges.length > 1) return false
  const inHeading = [...outward(nodeAt(view.state, main.head, -1))].some(node =>
    node.name.startsWith("ATXHeading"),
  )
  const rect = inHeading && view.coordsAtPos(main.head, main.assoc || 1)
  if (!rect) return false
  const moved = view.moveVertically(caretWithGoal(main, goalColumnOf(view, main, rect)), true)
  view.dispatch({selection: EditorSelection.create([moved]), scrollIntoView: true, userEvent: "select"})
  return true
}

const maxCorrections = 3

/**
 * ArrowUp and ArrowDown within one wrapped line. While the caret walks there, marks stay shown or hidden as they
 * were where it set out, so that the line doesn't wrap anew under the caret.
 */
export function moveVisualLine(view: EditorView, down: boolean): boolean {
  const {state} = view
  const {main, ranges} = state.selection
  if (!state.facet(visualModeFacet) || sourceRangeOf(state) || isComposing(state) || isDragging(state))
    return false
  if (!main.empty || ranges.length > 1) return false
  const code = codeContextAt(state)
  if (code && !code.inline) return false

  const side = main.assoc < 0 ? -1 : main.assoc > 0 ? 1 : down ? 1 : -1
  const start = view.coordsAtPos(main.head, side)
  if (!start) return false
  const goal = goalColumnOf(view, main, start)
  const moved = view.moveVertically(caretWithGoal(main, goal), down)
  const landing = view.coordsAtPos(moved.head, moved.assoc < 0 ? -1 : 1)
  const sameLine = state.doc.lineAt(moved.head).number === state.doc.lineAt(main.head).number
  if (moved.head === main.head || !sameLine || !landing || Math.abs(landing.top - start.top) < 2) return false

  const origin = state.field(visualLineMoveOrigin, false) ?? main.head
  const put = (caret: SelectionRange) =>
    view.dispatch({
      selection: EditorSelection.create([caret]),
      effects: setVisualLineMoveOrigin.of(origin),
      scrollIntoView: true,
      userEvent: "select",
    })
  put(moved)
  correctLanding(view, {from: main.head, side, start, landing, goal}, put)
  return true
}

interface Landing {
  from: number
  side: -1 | 1
  start: Rect
  landing: Rect
  goal: number
}

/** The move itself can change the line's marks and so shift its text: goes where the caret was meant to go. */
function correctLanding(
  view: EditorView,
  {from, side, start, landing, goal}: Landing,
  put: (caret: SelectionRange) => void,
) {
  const tolerance = Math.max(2, view.defaultCharacterWidth / 2)
  const line = view.state.doc.lineAt(from)
  for (let attempt = 0; attempt < maxCorrections; attempt++) {
    const caret = view.state.selection.main
    const origin = view.coordsAtPos(from, side)
    const current = view.coordsAtPos(caret.head, caret.assoc < 0 ? -1 : 1)
    if (!origin || !current) return
    const x = view.contentDOM.getBoundingClientRect().left + goal
    const y = (landing.top + landing.bottom) / 2 + origin.top - start.top
    if (current.top <= y && current.bottom >= y && Math.abs(current.left - x) <= tolerance) return
    const position = view.posAtCoords({x, y})
    if (position === null || position < line.from || position > line.to || position === caret.head) return
    put(movedCaret(caret, position))
  }
}
