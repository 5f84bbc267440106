import type {Display, Point, Rectangle} from "../types"
import type {XDisplay} from "../x11/display"

const right = ({x, width}: Rectangle) => x + width
const bottom = ({y, height}: Rectangle) => y + height

/** The area that both rectangles cover; negative sides mean that they lie apart. */
function intersect(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  return {x, y, width: Math.min(right(a), right(b)) - x, height: Math.min(bottom(a), bottom(b)) - y}
}

function distance(point: Point, {x, y, width, height}: Rectangle) {
  const dx = Math.max(x - point.x, 0, point.x - (x + width - 1))
  const dy = Math.max(y - point.y, 0, point.y - (y + height - 1))
  return Math.hypot(dx, dy)
}

export const nearest = (displays: Display[], point: Point) =>
  displays.reduce((best, display) =>
    distance(point, display.bounds) < distance(point, best.bounds) ? display : best,
  )

/** The display that shows most of a window, else the nearest one. */
export function matching(displays: Display[], bounds: Rectangle) {
  const shared = ({bounds: screen}: Display) => {
    const {width, height} = intersect(bounds, screen)
    return width > 0 && height > 0 ? width * height : 0
  }
  const best = displays.reduce((found, display) => (shared(display) > shared(found) ? display : found))
  if (shared(best)) return best
  return nearest(displays, {x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2})
}

/** Asks the X server, which answers before the browser runs. */
export async function xDisplays(x: XDisplay): Promise<Display[]> {
  const [monitors, scaleFactor, workAreas] = await Promise.all([
    x.monitors(),
    x.scaleFactor(),
    x.numbers(x.root, "_NET_WORKAREA"),
  ])
  const scale = (area: Rectangle): Rectangle => ({
    x: Math.round(area.x / scaleFactor),
    y: Math.round(area.y / scaleFactor),
    width: Math.round(area.width / scaleFactor),
    height: Math.round(area.height / scaleFactor),
  })
  const [left, top, width, height] = workAreas
  return monitors.map((bounds, index) => {
    // One area for the whole desktop, less the panels: each screen has its part of it.
    const usable =
      workAreas.length >= 4 ? intersect(bounds, {x: left!, y: top!, width: width!, height: height!}) : bounds
    return {
      id: String(index),
      isPrimary: index === 0,
      bounds: scale(bounds),
      workArea: scale(usable.width > 0 && usable.height > 0 ? usable : bounds),
      scaleFactor,
    }
  })
}
