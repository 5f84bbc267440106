import type {Desktop, Display, Point, Rectangle, Size} from "../../shell"

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

export function fullWindowSize({width, height}: Size): Size {
  return {
    width: Math.round(Math.min(1560, width * 0.94)),
    height: Math.round(Math.min(960, height * 0.92)),
  }
}

export const smallestSize = ({width, height}: Size): Size => ({
  width: Math.min(960, width),
  height: Math.min(640, height),
})

/** Where a window appears when nobody names a place. */
export async function startupDisplay(desktop: Desktop): Promise<Display> {
  if (process.platform === "linux") return desktop.primaryDisplay()
  return desktop.displayNearest(await desktop.pointerPosition())
}

/** Moves a rectangle into the area; one that is too large keeps its left and top edges inside. */
function moveInto(area: Rectangle, {x, y, width, height}: Rectangle): Rectangle {
  return {
    x: clamp(Math.round(x), area.x, Math.max(area.x, area.x + area.width - width)),
    y: clamp(Math.round(y), area.y, Math.max(area.y, area.y + area.height - height)),
    width,
    height,
  }
}

/** Room for the title bar, which the desktop may draw above the place that a window asks for. */
const TITLE_BAR = 36

/** Near the point, so that the window's top left corner lies under the pointer; else in the centre. */
export function placeWindow(area: Rectangle, {width, height}: Size, point?: Point): Rectangle {
  if (point) {
    const top = Math.max(point.y - 24, area.y + TITLE_BAR)
    return moveInto(area, {x: point.x - 24, y: top, width, height})
  }
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  }
}

/** How far one window steps aside from another: its title bar stays in sight. */
const STEP = 28

/** Keeps a window from lying just over another one, whose text would seem gone. */
export function stepAside(area: Rectangle, bounds: Rectangle, others: readonly Rectangle[]): Rectangle {
  const covers = (place: Rectangle) =>
    others.some(({x, y}) => Math.abs(x - place.x) < STEP / 2 && Math.abs(y - place.y) < STEP / 2)
  const lowest = Math.max(bounds.y, area.y + area.height - TITLE_BAR - bounds.height)
  let place = bounds
  for (let offset = STEP; offset <= others.length * STEP && covers(place); offset += STEP) {
    const [x, y] = [bounds.x + offset, Math.min(bounds.y + offset, lowest)]
    place = moveInto(area, {...bounds, x, y})
  }
  return place
}

/** The full size around the centre that the window has. */
export function expandInto(area: Rectangle, bounds: Rectangle): Rectangle {
  const {width, height} = fullWindowSize(area)
  return moveInto(area, {
    x: bounds.x + bounds.width / 2 - width / 2,
    y: bounds.y + bounds.height / 2 - height / 2,
    width,
    height,
  })
}
