import {syntaxTree} from "@codemirror/language"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import type {EditorContext} from "../../context"
import {blankRunAt, isHeading} from "../../syntax"
import {focusVirtualTail} from "../tail/focus"
import {goalColumnOf, isOnLineOf, selectAndFocus} from "./caret"
import {caretTargetIn} from "./caret-target"
import {enterBlockWidget} from "./enter-widget"
import {keptLineStep} from "./kept-line"
import {topBlockAt} from "./top-block"

const neighbourOf = (block: SyntaxNode | undefined, backward: boolean) =>
  (backward ? block?.prevSibling : block?.nextSibling) ?? undefined

/** From an empty paragraph between blocks. */
function leaveEmptyParagraph(view: EditorView, backward: boolean, horizontal: boolean): boolean {
  const {state} = view
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  const run = blankRunAt(state, syntaxTree(state).topNode, line.number)
  if (!run?.keep || run.inList) return false
  if (horizontal && head !== (backward ? line.from : line.to)) return false
  const kept = keptLineStep(state, head, backward)
  if (kept !== undefined) return selectAndFocus(view, kept)
  const neighbour = backward ? run.before : run.after
  return neighbour !== null && enterBlockWidget(view, neighbour, backward)
}

const isCode = ({name}: SyntaxNode) => name === "FencedCode" || name === "CodeBlock"

/** Moves the caret up or down to the line of a position, into the column that it keeps. */
function moveToLineOf(view: EditorView, position: number): true {
  const {main} = view.state.selection
  const caret = view.coordsAtPos(main.head)
  const line = view.coordsAtPos(position)
  if (!caret || !line) return selectAndFocus(view, position)
  const goal = goalColumnOf(view, main, caret)
  const x = view.contentDOM.getBoundingClientRect().left + goal
  return selectAndFocus(view, view.posAtCoords({x, y: (line.top + line.bottom) / 2}) ?? position, goal)
}

/**
 * Arrow keys at the edge of a block: into the widget, empty paragraph or code beside it. Answers false where the
 * key keeps its ordinary meaning.
 */
export function navigateAcrossBlocks(
  editor: EditorContext,
  view: EditorView,
  backward: boolean,
  horizontal = false,
): boolean {
  const {state} = view
  const {main, ranges} = state.selection
  if (editor.mode !== "visual" || editor.sourceRange || editor.composing) return false
  if (ranges.length > 1 || !main.empty) return false
  const {head} = main
  const block = topBlockAt(state, head, backward ? 1 : -1)
  if (!block) return leaveEmptyParagraph(view, backward, horizontal)

  const neighbour = neighbourOf(block, backward)
  if (!neighbour) return false
  const edge = backward ? block.from : block.to
  const target = caretTargetIn(state, block, !backward, horizontal && !editor.isReadOnly())
  const atEdge = horizontal ? head === target || head === edge : isOnLineOf(view, target)
  if (!atEdge) return false
  const kept = keptLineStep(state, edge, backward)
  if (kept !== undefined) return selectAndFocus(view, kept)
  if (enterBlockWidget(view, neighbour, backward)) return true
  // The lines of its fences stand between code and its neighbours, and don't show.
  if (!isCode(block) && !isCode(neighbour)) return false
  const entry = caretTargetIn(state, neighbour, backward)
  return horizontal ? selectAndFocus(view, entry) : moveToLineOf(view, entry)
}

/** Moves on from the widget at a position to the neighbouring block. */
export function leaveBlockWidget(view: EditorView, position: number, backward: boolean): true {
  const {state} = view
  const block = topBlockAt(state, position, 1)
  const neighbour = neighbourOf(block, backward)
  const kept = block && keptLineStep(state, backward ? block.from : block.to, backward)
  if (kept !== undefined) return selectAndFocus(view, kept)
  if (neighbour && enterBlockWidget(view, neighbour, backward)) return true
  if (!neighbour && !backward && focusVirtualTail(view)) return true
  const edge = backward ? 0 : state.doc.length
  return selectAndFocus(view, neighbour ? caretTargetIn(state, neighbour, backward) : edge)
}

/** The end of the paragraph or heading right above a whole top-level block, or else the block's start. */
export function textEndBeforeBlock({state}: EditorView, from: number, to: number): number {
  const block = topBlockAt(state, from, 1)
  const previous = block?.from === from && block.to === to ? block.prevSibling : null
  const isText = previous && (previous.name === "Paragraph" || isHeading(previous))
  return isText ? caretTargetIn(state, previous, true) : from
}
