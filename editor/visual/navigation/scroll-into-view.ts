import {type CaretDirection, caretRect} from "./caret-rect"

const margin = 4
const maxAncestors = 32

const scrolls = (overflow: string) => /auto|scroll|overlay/.test(overflow)

/** Space that stays free below what is scrolled to: four lines of text, and never more than a third of the box. */
export const roomBelow = (element: Element, boxHeight: number) =>
  Math.floor(Math.min(6.5 * Number.parseFloat(getComputedStyle(element).fontSize), boxHeight / 3))

/** How far to scroll so that a span stands inside a box, with the margins kept. */
function distance(from: number, to: number, boxFrom: number, boxTo: number, marginAfter = margin) {
  if (from < boxFrom + margin) return from - boxFrom - margin
  return Math.max(0, to - boxTo + marginAfter)
}

/**
 * Scrolls every scrolling ancestor of an element as far as needed to show a rectangle in it.
 * Measures everything before it scrolls anything. Answers whether it scrolled.
 */
export function scrollRectIntoView(
  element: HTMLElement,
  rectangle: () => DOMRect | null | undefined,
): boolean {
  const rect = rectangle()
  if (!rect?.height) return false
  let {left, right, top, bottom} = rect
  const root = element.ownerDocument.scrollingElement
  const moves: {ancestor: Element; x: number; y: number}[] = []
  let ancestor = element.parentElement
  for (let count = 0; ancestor && count < maxAncestors; count++, ancestor = ancestor.parentElement) {
    const isRoot = ancestor === root
    const overflowsY = ancestor.scrollHeight > ancestor.clientHeight + 1
    const overflowsX = ancestor.scrollWidth > ancestor.clientWidth + 1
    if (!overflowsX && !overflowsY) continue
    const style = getComputedStyle(ancestor)
    const scrollsY = overflowsY && (isRoot || scrolls(style.overflowY))
    const scrollsX = overflowsX && (isRoot || scrolls(style.overflowX))
    if (!scrollsX && !scrollsY) continue
    const outer = isRoot ? {left: 0, top: 0} : ancestor.getBoundingClientRect()
    const boxLeft = outer.left + (isRoot ? 0 : ancestor.clientLeft)
    const boxTop = outer.top + (isRoot ? 0 : ancestor.clientTop)
    const x = scrollsX ? distance(left, right, boxLeft, boxLeft + ancestor.clientWidth) : 0
    const {clientHeight, scrollHeight, scrollTop} = ancestor
    const room = scrollsY ? Math.max(margin, roomBelow(element, clientHeight)) : 0
    const wanted = scrollsY ? distance(top, bottom, boxTop, boxTop + clientHeight, room) : 0
    const y = Math.min(wanted, Math.max(0, Math.floor(scrollHeight - clientHeight - scrollTop)))
    if (!x && !y) continue
    moves.push({ancestor, x, y})
    left -= x
    right -= x
    top -= y
    bottom -= y
  }
  for (const {ancestor, x, y} of moves) {
    ancestor.scrollLeft += x
    ancestor.scrollTop += y
  }
  return moves.length > 0
}

/** Shows the caret of an editable element that the editor's own scrolling knows nothing of. */
export function scrollCaretIntoView(element: HTMLElement, direction: CaretDirection = 0) {
  if (element.ownerDocument.getSelection()?.isCollapsed)
    scrollRectIntoView(element, () => caretRect(element, direction))
}
