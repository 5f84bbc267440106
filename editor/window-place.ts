/** What floats keeps this far from the window's edges. */
const margin = 4

const clamp = (value: number, size: number, space: number) =>
  Math.max(margin, Math.min(value, space - size - margin))

/** Puts a floating element at a point of the window, moved as far as it takes to show all of it. */
export function placeInWindow(element: HTMLElement, x: number, y: number) {
  const {width, height} = element.getBoundingClientRect()
  const view = element.ownerDocument.defaultView!
  element.style.left = `${clamp(x, width, view.innerWidth)}px`
  element.style.top = `${clamp(y, height, view.innerHeight)}px`
}

/** Puts a floating element below something, or above it where there is no room. */
export function placeBelow(element: HTMLElement, {left, top, bottom}: DOMRect, gap: number) {
  const {height} = element.getBoundingClientRect()
  const below = bottom + gap
  const fits = below + height + margin <= element.ownerDocument.defaultView!.innerHeight
  placeInWindow(element, left, fits ? below : top - gap - height)
}

/** Puts a submenu beside the entry that it belongs to. */
export function placeBeside(element: HTMLElement, menu: Element, entry: Element) {
  const {width} = element.getBoundingClientRect()
  const {left, right} = menu.getBoundingClientRect()
  const fits = right + margin + width <= element.ownerDocument.defaultView!.innerWidth - margin
  placeInWindow(element, fits ? right + margin : left - width - margin, entry.getBoundingClientRect().top)
}
