const edge = 8
const distance = 6

/** Puts an element of fixed position below an anchor, or above it where more room is there, within the window. */
export function placeTooltip(element: HTMLElement, anchor: DOMRect) {
  const {innerWidth, innerHeight} = element.ownerDocument.defaultView!
  const room = {above: anchor.top - distance - edge, below: innerHeight - anchor.bottom - distance - edge}
  element.style.maxHeight = ""
  const {width, height} = element.getBoundingClientRect()
  const isBelow = height <= room.below || room.below >= room.above
  const shown = Math.min(height, isBelow ? room.below : room.above)
  const left = (anchor.left + anchor.right - width) / 2
  element.style.maxHeight = `${shown}px`
  element.style.left = `${Math.max(edge, Math.min(left, innerWidth - width - edge))}px`
  element.style.top = `${isBelow ? anchor.bottom + distance : anchor.top - distance - shown}px`
}
