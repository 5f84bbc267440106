import type {EditorView} from "@codemirror/view"
import {endSeparator, endsNatively, trailingGapPosition} from "../../syntax"

/** Where a click or drop at the document's end lands, and what goes before the text that it brings. */
export interface TailHit {
  position: number
  prefix: string
}

const isBackground = (view: EditorView, target: Element) =>
  target === view.contentDOM || target === view.scrollDOM || target === view.dom

const isBelow = ({clientX, clientY}: MouseEvent, {top}: DOMRect, {left, right}: DOMRect) =>
  clientY >= top && clientX >= left && clientX <= right

/** Whether an event means the empty line below the last block, or the room below it. */
export function tailHitTest(view: EditorView, event: MouseEvent): TailHit | undefined {
  const {target} = event
  if (!(target instanceof Element)) return
  const {state, contentDOM} = view
  const tail = contentDOM.querySelector(".qz-virtual-tail")
  if (tail) {
    const rect = tail.getBoundingClientRect()
    const hits = tail.contains(target) || (isBackground(view, target) && isBelow(event, rect, rect))
    return hits ? {position: state.doc.length, prefix: endSeparator(state)} : undefined
  }
  if (!endsNatively(state)) return
  const position = trailingGapPosition(state) ?? state.doc.length
  const {node} = view.domAtPos(position)
  const line = (node instanceof Element ? node : node.parentElement)?.closest(".cm-line")
  const lastLines = [...contentDOM.querySelectorAll(":scope > .cm-line")].slice(-2)
  if (!line || !lastLines.includes(line)) return
  const below = () => isBelow(event, line.getBoundingClientRect(), contentDOM.getBoundingClientRect())
  return line.contains(target) || (isBackground(view, target) && below()) ? {position, prefix: ""} : undefined
}
