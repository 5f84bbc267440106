/** What the minimap knows of the element that scrolls the document. */
interface Scrolled {
  clientHeight: number
  scrollHeight: number
  scrollTop: number
}

const MIN_BOX = 12

const clamp = (value: number) => Math.min(1, Math.max(0, value))

/** How far the document is scrolled, from 0 to 1. */
export const scrollShare = ({clientHeight, scrollHeight, scrollTop}: Scrolled) =>
  clamp(scrollTop / Math.max(1, scrollHeight - clientHeight))

/** The box around the visible part, over a miniature of some height. */
export function minimapViewport(contentHeight: number, scrolled: Scrolled) {
  const share = scrolled.clientHeight / Math.max(1, scrolled.scrollHeight)
  const height = Math.min(contentHeight, Math.max(MIN_BOX, contentHeight * share))
  return {height, top: scrollShare(scrolled) * (contentHeight - height)}
}

/**
 * Where the document scrolls to, for a pointer on the miniature.
 * @param grabbed the point of the box that stays under the pointer; its middle when it wasn't grabbed
 */
export function minimapScrollTarget(
  pointer: number,
  contentHeight: number,
  boxHeight: number,
  {clientHeight, scrollHeight}: Scrolled,
  grabbed = boxHeight / 2,
): number {
  const share = clamp((pointer - grabbed) / Math.max(1, contentHeight - boxHeight))
  return share * Math.max(0, scrollHeight - clientHeight)
}
