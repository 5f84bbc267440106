// Where a click lands. One point on the screen stands for several positions where marks are hidden.
import type {EditorView, Rect} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {isTextEdge, quotePrefix, visualModeFacet} from "../../syntax"
import {isBesidePicture} from "../widgets/pointer"
import {inlineConstructsAt, shownRange} from "./inline-constructs"

export interface Point {
  x: number
  y: number
}

export const pointOf = ({clientX, clientY}: MouseEvent): Point => ({x: clientX, y: clientY})

/** Whether the pointer has left the place where it was pressed. */
export const isFar = ({x, y}: Point, {clientX, clientY}: MouseEvent) =>
  Math.hypot(clientX - x, clientY - y) > 3

/**
 * Where an end of a construct shows: the place of the caret there and, while its mark is hidden, the outer edge of its
 * last letter, which the frame around code keeps apart from it.
 */
function shownEdges(
  view: EditorView,
  node: SyntaxNode,
  isEnd: boolean,
): {rect: Rect; xs: number[]} | undefined {
  const {from, to} = node
  // A mark that is hidden has no height.
  const rect = (isEnd ? ([-1, 1] as const) : ([1, -1] as const))
    .map(side => view.coordsAtPos(isEnd ? to : from, side))
    .find(rect => rect && rect.top < rect.bottom)
  if (!rect) return
  const isMarkShown = view.coordsForChar(isEnd ? to - 1 : from) !== null
  const shown = isMarkShown ? undefined : shownRange(node)
  const letter = shown && view.coordsForChar(isEnd ? shown.to - 1 : shown.from)
  return {rect, xs: letter ? [rect.left, isEnd ? letter.right : letter.left] : [rect.left]}
}

/** The edge of the widest construct near a point: a click there goes on outside of its marks. */
function nearestInlineBoundary(view: EditorView, {x, y}: Point): number | undefined {
  const {state} = view
  const position = view.posAtCoords({x, y})
  if (position === null) return
  const tolerance = Math.max(1, view.defaultCharacterWidth / 2)
  const near = [position, Math.max(0, position - 1), Math.min(state.doc.length, position + 1)]
  let best: {position: number; width: number; distance: number} | undefined
  for (const node of inlineConstructsAt(state, ...near))
    for (const isEnd of [false, true]) {
      const edges = shownEdges(view, node, isEnd)
      if (!edges || y < edges.rect.top || y > edges.rect.bottom) continue
      const {from, to} = node
      const isBeyond = isEnd ? x >= Math.min(...edges.xs) - tolerance : x <= Math.max(...edges.xs) + tolerance
      const isBesideLine = isBeyond && isTextEdge(state, isEnd ? to : from, isEnd ? 1 : -1)
      const distance = isBesideLine ? 0 : Math.min(...edges.xs.map(edge => Math.abs(x - edge)))
      const width = to - from
      if (distance > tolerance) continue
      if (!best || width > best.width || (width === best.width && distance < best.distance))
        best = {position: isEnd ? to : from, width, distance}
    }
  return best?.position
}

/** The end of a line whose closing mark, which shows, is at a point. */
function endMarkAt(view: EditorView, {x, y}: Point): number | undefined {
  const position = view.posAtCoords({x, y})
  if (position === null) return
  for (const {to, lastChild} of inlineConstructsAt(view.state, position)) {
    if (to !== view.state.doc.lineAt(to).to || !lastChild || !/Mark(?:er)?$/.test(lastChild.name)) continue
    const [start, end] = [view.coordsAtPos(lastChild.from, 1), view.coordsAtPos(to, -1)]
    if (start && end && y >= end.top && y <= end.bottom && x >= start.left - 1 && x <= end.left + 1) return to
  }
}

/** The end of the empty paragraph that is pressed, behind its quote markers. */
function emptyParagraphEnd(view: EditorView, target: Element): number | undefined {
  const line = target.closest(".qz-empty-paragraph")
  if (!line || !view.contentDOM.contains(line)) return
  const {to, text} = view.state.doc.lineAt(view.posAtDOM(line))
  return text.slice(quotePrefix(text).length) ? undefined : to
}

/** The side of a picture that has its line for itself, where that line is pressed beside it. */
function besidePicture(view: EditorView, target: Element, {x}: Point): number | undefined {
  if (!isBesidePicture(target)) return
  const position = view.posAtDOM(target)
  const {left} = target.firstElementChild!.getBoundingClientRect()
  return x < left ? position : view.state.doc.lineAt(position).to
}

/** The position that a press means, where that isn't simply the one under the pointer. */
export const snapPress = (view: EditorView, target: Element, point: Point): number | undefined =>
  besidePicture(view, target, point) ??
  emptyParagraphEnd(view, target) ??
  endMarkAt(view, point) ??
  nearestInlineBoundary(view, point)

/** Where something goes that is dropped: beside formatted text and links it stays outside of them, as a click would. */
export function dropPosition(view: EditorView, event: MouseEvent): number {
  const point = pointOf(event)
  const snapped = view.state.facet(visualModeFacet) && snapPress(view, event.target as Element, point)
  return typeof snapped === "number" ? snapped : view.posAtCoords(point, false)
}
