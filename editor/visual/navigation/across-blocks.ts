import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {blankRunAt, codeContextAt, isComposing, isHeading, sourceRangeOf, visualModeFacet} from "../../syntax"
import {foldAt} from "../folding/fold-state"
import {focusVirtualTail} from "../tail/focus"
import {caretColumn, columnX, isOnLineOf, selectAndFocus} from "./caret"
import {caretTargetIn} from "./caret-target"
import {enterBlockWidget, enterEmbedBeside} from "./enter-widget"
import {keptLineStep} from "./kept-line"
import {topBlockAt} from "./top-block"

/** The block above or below, past what is folded under a heading. */
function neighbourOf(state: EditorState, block: SyntaxNode | undefined, backward: boolean) {
  const neighbour = backward ? block?.prevSibling : block?.nextSibling
  const fold = neighbour ? foldAt(state, neighbour.from) : undefined
  if (!fold?.heading) return neighbour ?? undefined
  const {topNode} = syntaxTree(state)
  return (backward ? topNode.childBefore(fold.from) : topNode.childAfter(fold.to)) ?? undefined
}

/** From an empty paragraph between blocks. */
function leaveEmptyParagraph(view: EditorView, backward: boolean, horizontal: boolean): boolean {
  const {state} = view
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  const run = blankRunAt(state, line.number)
  if (!run?.keep || run.inList) return false
  if (horizontal && head !== (backward ? line.from : line.to)) return false
  const column = horizontal ? undefined : caretColumn(view)
  const kept = keptLineStep(state, head, backward)
  if (kept !== undefined) return selectAndFocus(view, kept, column)
  const neighbour = backward ? run.before : run.after
  return neighbour !== null && enterBlockWidget(view, neighbour, backward, column)
}

const isCode = ({name}: SyntaxNode) => name === "FencedCode" || name === "CodeBlock"

/** Moves the caret to a position, or up or down to its line in the column that the caret keeps. */
function moveToLineOf(view: EditorView, position: number, column: number | undefined): true {
  const line = view.coordsAtPos(position)
  if (column === undefined || !line) return selectAndFocus(view, position, column)
  const place = {x: columnX(view, column), y: (line.top + line.bottom) / 2}
  return selectAndFocus(view, view.posAtCoords(place) ?? position, column)
}

/**
 * Arrow keys at the edge of a block: into the widget, empty paragraph or code beside it. Answers false where the
 * key keeps its ordinary meaning.
 */
export function navigateAcrossBlocks(view: EditorView, backward: boolean, horizontal = false): boolean {
  const {state} = view
  const {main, ranges} = state.selection
  if (!state.facet(visualModeFacet) || isComposing(state) || ranges.length > 1 || !main.empty) return false
  // Other blocks that show as source are left line by line.
  if (sourceRangeOf(state) && !codeContextAt(state)?.fenced) return false
  if (horizontal && enterEmbedBeside(view, backward)) return true
  const {head} = main
  const block = topBlockAt(state, head, backward ? 1 : -1)
  if (!block) return leaveEmptyParagraph(view, backward, horizontal)

  const neighbour = neighbourOf(state, block, backward)
  if (!neighbour) return false
  const edge = backward ? block.from : block.to
  const target = caretTargetIn(state, block, !backward, horizontal && !state.readOnly)
  const atEdge = horizontal ? head === target || head === edge : isOnLineOf(view, target)
  if (!atEdge) return false
  const column = horizontal ? undefined : caretColumn(view)
  const kept = keptLineStep(state, edge, backward)
  if (kept !== undefined) return selectAndFocus(view, kept, column)
  if (enterBlockWidget(view, neighbour, backward, column)) return true
  // The lines of its fences stand between code and its neighbours, and don't show.
  if (!isCode(block) && !isCode(neighbour)) return false
  return moveToLineOf(view, caretTargetIn(state, neighbour, backward), column)
}

/** From the edge of a text into the picture, or the like, that is the whole paragraph beside it. */
export function enterPictureBeside(view: EditorView, backward: boolean): boolean {
  const {state} = view
  const {head} = state.selection.main
  const block = topBlockAt(state, head, backward ? 1 : -1)
  const neighbour = neighbourOf(state, block, backward)
  if (!block || neighbour?.name !== "Paragraph" || head !== caretTargetIn(state, block, !backward))
    return false
  return enterBlockWidget(view, neighbour, backward)
}

/**
 * Moves on from the widget at a position to the neighbouring block.
 * @param column the one that the caret keeps, for keys that lead up or down
 */
export function leaveBlockWidget(
  view: EditorView,
  position: number,
  backward: boolean,
  column?: number,
): true {
  const {state} = view
  const block = topBlockAt(state, position, 1)
  const neighbour = neighbourOf(state, block, backward)
  const kept = block && keptLineStep(state, backward ? block.from : block.to, backward)
  if (kept !== undefined) return selectAndFocus(view, kept, column)
  if (neighbour && enterBlockWidget(view, neighbour, backward, column)) return true
  if (neighbour) return moveToLineOf(view, caretTargetIn(state, neighbour, backward), column)
  if (!backward) return focusVirtualTail(view) || selectAndFocus(view, state.doc.length)
  // Where nothing stands above code or properties, a caret in front of them would be in them.
  return (block && (isCode(block) || block.name === "FrontMatter")) || selectAndFocus(view, 0)
}

/** The end of the paragraph or heading right above a whole top-level block, or else the block's start. */
export function textEndBeforeBlock({state}: EditorView, from: number, to: number): number {
  const block = topBlockAt(state, from, 1)
  const previous = block?.from === from && block.to === to ? block.prevSibling : null
  const isText = previous && (previous.name === "Paragraph" || isHeading(previous))
  return isText ? caretTargetIn(state, previous, true) : from
}
