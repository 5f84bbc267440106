import {colorChannels} from "./palette"

/** Red, green and blue, 0 to 255, and opacity. */
type Color = readonly [red: number, green: number, blue: number, opacity: number]

/** A shape that covers what was drawn before it. */
interface Ground {
  color: Color
  covers(x: number, y: number): boolean
}

/** Less contrast than this between letters and their ground, and nobody reads them with ease. */
const leastContrast = 3.5

/** A computed colour; nothing for patterns and for no colour at all. */
function readColor(color: string, opacity: string): Color | undefined {
  // The largest value of a channel depends on how the colour is written.
  const largest = color.startsWith("rgb") ? 255 : color.startsWith("color(srgb") ? 1 : undefined
  if (!largest) return
  const [red = 0, green = 0, blue = 0, alpha = 1] = (color.match(/[\d.]+(?:e-\d+)?/g) ?? []).map(Number)
  const share = alpha * Number(opacity)
  const scale = 255 / largest
  return share ? [red * scale, green * scale, blue * scale, share] : undefined
}

const blend = (below: Color, above: Color): Color => {
  const mix = (index: 0 | 1 | 2) => below[index] + (above[index] - below[index]) * above[3]
  return [mix(0), mix(1), mix(2), 1]
}

function luminance([red, green, blue]: Color) {
  const linear = (channel: number) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

function contrast(a: Color, b: Color) {
  const [dark, light] = [luminance(a), luminance(b)].sort((one, other) => one - other)
  return (light! + 0.05) / (dark! + 0.05)
}

const darkInk: Color = [0x17, 0x17, 0x17, 1]
const lightInk: Color = [0xf7, 0xf7, 0xf7, 1]

/** What an element puts behind the letters that come after it. */
function groundOf(element: Element, style: CSSStyleDeclaration): Ground | undefined {
  const isShape = element instanceof SVGGeometryElement
  const color = isShape
    ? readColor(style.fill, String(Number(style.fillOpacity) * Number(style.opacity)))
    : element instanceof HTMLElement && readColor(style.backgroundColor, style.opacity)
  if (!color) return
  const {left, right, top, bottom} = element.getBoundingClientRect()
  const fromScreen = isShape ? element.getScreenCTM()?.inverse() : undefined
  const covers = (x: number, y: number) => {
    if (x < left || x > right || y < top || y > bottom) return false
    return !isShape || element.isPointInFill(new DOMPoint(x, y).matrixTransform(fromScreen))
  }
  return {color, covers}
}

const hasText = ({childNodes}: Element) =>
  [...childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.nodeValue!.trim())

/**
 * Gives letters that can't be read on their ground a colour that can: sources colour their shapes for other pages than
 * the one on which they are shown. The drawing must be in the page.
 * @param page the colour behind the drawing, as "#rrggbb"
 */
export function makeReadable(drawing: SVGSVGElement, page: string) {
  const pageColor = [...colorChannels(page), 1] as unknown as Color
  const grounds: Ground[] = []
  const unreadable: {element: Element; ink: Color}[] = []
  for (const element of drawing.querySelectorAll("*:not(defs *, marker *, style)")) {
    const style = getComputedStyle(element)
    const ground = groundOf(element, style)
    if (ground) grounds.push(ground)
    if (!hasText(element)) continue
    const ink = readColor(element instanceof SVGElement ? style.fill : style.color, style.opacity)
    if (!ink) continue
    const {left, top, width, height} = element.getBoundingClientRect()
    const [x, y] = [left + width / 2, top + height / 2]
    let behind = pageColor
    for (const {color, covers} of grounds) if (covers(x, y)) behind = blend(behind, color)
    if (contrast(blend(behind, ink), behind) >= leastContrast) continue
    const isDarkBetter = contrast(darkInk, behind) > contrast(lightInk, behind)
    unreadable.push({element, ink: isDarkBetter ? darkInk : lightInk})
  }
  // All at once: between two measurements each would make the browser lay the page out anew.
  for (const {element, ink} of unreadable) {
    const {style} = element as SVGElement | HTMLElement
    style.setProperty(element instanceof SVGElement ? "fill" : "color", `rgb(${ink.join()})`, "important")
  }
}

/** Pixels below which letters can only be guessed. */
const leastSize = 8

/**
 * Keeps a drawing so large that its letters can be read, also where the page is narrower than that: it is then scrolled
 * sideways.
 */
export function keepLegible(drawing: SVGSVGElement) {
  const sizes = [...drawing.querySelectorAll("text, foreignObject *")]
    .filter(hasText)
    .map(element => Number.parseFloat(getComputedStyle(element).fontSize))
    .sort((a, b) => a - b)
  const usual = sizes[sizes.length >> 2]
  const {width} = drawing.viewBox.baseVal
  if (usual && width) drawing.style.minWidth = `${Math.floor(width * Math.min(1, leastSize / usual))}px`
}
