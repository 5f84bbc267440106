/** Sizes of the three panes, in pixels. A hidden pane has width 0. */
export interface PaneWidths {
  left: number
  right: number
}

export interface PaneLimits {
  minLeft: number
  minRight: number
  minMiddle: number
  /** Width of the container less its shown dividers. */
  available: number
}

const clamp = (value: number, least: number, most: number) =>
  Math.min(Math.max(value, least), Math.max(least, most))

const clampLeft = (width: number, right: number, {minLeft, minMiddle, available}: PaneLimits) =>
  clamp(width, minLeft, available - right - minMiddle)

const clampRight = (width: number, left: number, {minRight, minMiddle, available}: PaneLimits) =>
  clamp(width, minRight, available - left - minMiddle)

/** The width of a dragged side: it closes below half its minimum and follows the pointer back out. */
export function draggedWidth(side: keyof PaneWidths, width: number, other: number, limits: PaneLimits) {
  const least = side === "left" ? limits.minLeft : limits.minRight
  if (width < least / 2) return 0
  return side === "left" ? clampLeft(width, other, limits) : clampRight(width, other, limits)
}

/** Makes shown sides fit a resized window: the left one gives way first, then the right one. */
export function fitPanes({left, right}: PaneWidths, limits: PaneLimits): PaneWidths {
  const fitted = {left, right}
  if (left > 0) fitted.left = clampLeft(left, right, limits)
  if (right > 0) fitted.right = clampRight(right, fitted.left, limits)
  const overflow = fitted.left + fitted.right - (limits.available - limits.minMiddle)
  if (overflow <= 0) return fitted
  const fromLeft = fitted.left > 0 ? Math.max(0, Math.min(overflow / 2, fitted.left - limits.minLeft)) : 0
  const fromRight =
    fitted.right > 0 ? Math.max(0, Math.min(overflow - fromLeft, fitted.right - limits.minRight)) : 0
  return {left: fitted.left - fromLeft, right: fitted.right - fromRight}
}
