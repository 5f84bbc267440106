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

/** How much is left of a colour through which the page shows. */
const quietShare = 0.3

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

const opaque = (color: string) => [...colorChannels(color), 1] as unknown as Color

const darkInk: Color = [0x17, 0x17, 0x17, 1]
const lightInk: Color = [0xf7, 0xf7, 0xf7, 1]

/** The worst contrast of an ink on several grounds. */
const leastContrastOn = (grounds: readonly Color[], ink: Color) =>
  Math.min(...grounds.map(ground => contrast(blend(ground, ink), ground)))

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

/** Places on an element's letters, from the first ones to the last, in the window. */
function placesOnLetters(element: Element): DOMPoint[] {
  const shares = [0.05, 0.25, 0.5, 0.75, 0.95]
  if (element instanceof SVGTextContentElement) {
    const toScreen = element.getScreenCTM() ?? undefined
    const count = element.getNumberOfChars()
    const indexes = new Set(count ? shares.map(share => Math.floor(count * share)) : [])
    return [...indexes].map(index => {
      const {x, y, width, height} = element.getExtentOfChar(index)
      return new DOMPoint(x + width / 2, y + height / 2).matrixTransform(toScreen)
    })
  }
  const {left, top, width, height} = element.getBoundingClientRect()
  return shares.map(share => new DOMPoint(left + width * share, top + height / 2))
}

type Styles = Record<string, string>

/** What makes an element's letters readable on the grounds behind them. Nothing if they are. */
function readableStyles(grounds: readonly Color[], ink: Color, isSvg: boolean): Styles | undefined {
  if (leastContrastOn(grounds, ink) >= leastContrast) return
  const inks = [darkInk, lightInk].sort((a, b) => leastContrastOn(grounds, b) - leastContrastOn(grounds, a))
  const [best, other] = inks.map(color => `rgb(${color.slice(0, 3).join()})`) as [string, string]
  const styles: Styles = {[isSvg ? "fill" : "color"]: best}
  if (leastContrastOn(grounds, inks[0]!) >= leastContrast) return styles
  // They stand on a light ground and a dark one.
  const outline: Styles = isSvg
    ? {stroke: other, "stroke-width": "3px"}
    : {"-webkit-text-stroke": `3px ${other}`}
  return {...styles, ...outline, "paint-order": "stroke"}
}

/** Lets the page show through shapes whose colour is far from its own: the lines on them were chosen for the page. */
export function keepGroundsQuiet(shapes: Iterable<SVGElement>, page: string) {
  const pageColor = opaque(page)
  for (const shape of shapes) {
    const color = readColor(getComputedStyle(shape).fill, "1")
    if (color && contrast(blend(pageColor, color), pageColor) >= leastContrast)
      shape.style.fillOpacity = String(quietShare)
  }
}

/**
 * Gives letters that can't be read on their ground a colour that can: sources colour their shapes for other pages than
 * the one on which they are shown. The drawing must be in the page.
 * @param page the colour behind the drawing, as "#rrggbb"
 */
export function makeReadable(drawing: SVGSVGElement, page: string) {
  const pageColor = opaque(page)
  const grounds: Ground[] = []
  const unreadable: {element: Element; styles: Styles}[] = []
  for (const element of drawing.querySelectorAll("*:not(defs *, marker *, style)")) {
    const style = getComputedStyle(element)
    const ground = groundOf(element, style)
    if (ground) grounds.push(ground)
    if (!hasText(element)) continue
    const isSvg = element instanceof SVGElement
    const ink = readColor(isSvg ? style.fill : style.color, style.opacity)
    if (!ink) continue
    const behind = placesOnLetters(element).map(({x, y}) =>
      grounds.reduce((below, {color, covers}) => (covers(x, y) ? blend(below, color) : below), pageColor),
    )
    const styles = readableStyles(behind, ink, isSvg)
    if (styles) unreadable.push({element, styles})
  }
  // All at once: between two measurements each would make the browser lay the page out anew.
  for (const {element, styles} of unreadable)
    for (const [name, value] of Object.entries(styles))
      (element as SVGElement | HTMLElement).style.setProperty(name, value, "important")
}

/** Pixels below which letters can only be guessed. */
const leastSize = 8

/**
 * Keeps a drawing so large that its letters can be read, also where the page is narrower than that: it is then scrolled
 * sideways.
 */
export function keepLegible(drawing: SVGSVGElement) {
  const sizes = [...drawing.querySelectorAll("text, tspan, foreignObject *")]
    .filter(hasText)
    .map(element => Number.parseFloat(getComputedStyle(element).fontSize))
    .sort((a, b) => a - b)
  const usual = sizes[sizes.length >> 2]
  const {width} = drawing.viewBox.baseVal
  if (usual && width) drawing.style.minWidth = `${Math.floor(width * Math.min(1, leastSize / usual))}px`
}
