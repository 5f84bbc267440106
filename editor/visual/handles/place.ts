// Where the handles of a block stand, in the coordinates of the window.
import type {EditorView} from "@codemirror/view"
import {isElement} from "../../page-nodes"
import {codeContextAt} from "../../syntax"
import type {BlockTarget} from "./target"

const buttonWidth = 22
const height = 24
const gap = 2
const distance = 4

/** The line or widget that shows a position, if that is drawn. */
function elementAt(view: EditorView, position: number): Element | undefined {
  const {contentDOM, viewport} = view
  if (position < viewport.from || position > viewport.to) return
  const {node, offset} = view.domAtPos(position, 1)
  let element = node === contentDOM ? contentDOM.childNodes[offset] : node
  while (element && element.parentNode !== contentDOM) element = element.parentNode!
  return isElement(element) ? element : undefined
}

/** The middle of the first line of text in a line's element. */
function firstLineMiddle(line: Element): number {
  const {borderTopWidth, paddingTop, lineHeight, fontSize} = getComputedStyle(line)
  const inset = Number.parseFloat(borderTopWidth) + Number.parseFloat(paddingTop)
  const rowHeight = Number.parseFloat(lineHeight) || 1.2 * Number.parseFloat(fontSize)
  return line.getBoundingClientRect().top + inset + rowHeight / 2
}

/** Widgets may be high: the handles stand at their top. */
function widgetMiddle(widget: Element): number {
  const {top, height} = (widget.firstElementChild ?? widget).getBoundingClientRect()
  return top + Math.min(height, 1.5 * buttonWidth) / 2
}

/** Where a block begins on the page. The marks of a heading may hang out of their own box into the margin. */
function leftOf(element: Element): number {
  const {left} = element.getBoundingClientRect()
  const mark = element.querySelector(".qz-heading-mark")
  if (!mark) return left
  const range = element.ownerDocument.createRange()
  range.selectNodeContents(mark)
  return Math.min(left, range.getBoundingClientRect().left)
}

export interface HandlesPlace {
  left: number
  top: number
  showsHandle: boolean
  showsToggle: boolean
}

/**
 * Finds room for the handles in the margin beside a block's first line, or beside the part of a long block that can be
 * seen. Nothing when there is none, or the block can't be seen.
 */
export function placeHandles(
  view: EditorView,
  {from, to}: BlockTarget,
  toggle: "none" | "open" | "folded",
): HandlesPlace | undefined {
  const area = view.scrollDOM.getBoundingClientRect()
  const {top, bottom} = {top: view.lineBlockAt(from).top, bottom: view.lineBlockAt(to).bottom}
  if (view.documentTop + bottom <= area.top || view.documentTop + top >= area.bottom) return
  const code = codeContextAt(view.state, from)
  const element = elementAt(view, code?.fenced ? code.from : from)
  const isLine = element?.classList.contains("cm-line")
  const middle = element ? (isLine ? firstLineMiddle(element) : widgetMiddle(element)) : area.top
  const margin = leftOf(element ?? view.contentDOM.querySelector(".cm-line") ?? view.contentDOM) - area.left
  const both = 2 * buttonWidth + gap
  const fitsBoth = margin >= both + distance
  if (margin < buttonWidth + distance) return
  const showsToggle = toggle === "folded" || (toggle === "open" && fitsBoth)
  const showsHandle = fitsBoth || !showsToggle
  const width = showsHandle && showsToggle ? both : buttonWidth
  return {
    left: area.left + margin - distance - width,
    top: Math.max(area.top + gap, Math.min(middle - height / 2, area.bottom - height - gap)),
    showsHandle,
    showsToggle,
  }
}
