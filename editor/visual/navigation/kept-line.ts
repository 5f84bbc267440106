import type {EditorState} from "@codemirror/state"
import {blankRunAt} from "../../syntax"
import {foldAt} from "../folding/fold-state"

/** How many lines lie between a block and the first empty paragraph that can show beside it. */
const farthest = 3

/** The start of an empty paragraph that shows right beside the line of a position. */
export function keptLineStep(state: EditorState, position: number, backward: boolean): number | undefined {
  const step = backward ? -1 : 1
  const first = state.doc.lineAt(position).number + step
  if (first < 1 || first > state.doc.lines) return
  const run = blankRunAt(state, first)
  if (!run || run.inList || foldAt(state, state.doc.line(first).from)) return
  for (
    let line = first;
    Math.abs(line - first) < farthest && line >= run.first && line <= run.last;
    line += step
  )
    if (run.keepAt(line)) return state.doc.line(line).from
}
