/** What a drawing gets from the page's stylesheets, and needs to look the same without them. */
const styleProperties = [
  "color",
  "fill",
  "fill-opacity",
  "fill-rule",
  "stroke",
  "stroke-width",
  "stroke-opacity",
  "stroke-dasharray",
  "stroke-dashoffset",
  "stroke-linecap",
  "stroke-linejoin",
  "opacity",
  "visibility",
  "display",
  "font-family",
  "font-size",
  "font-style",
  "font-weight",
  "font-variant",
  "line-height",
  "letter-spacing",
  "text-anchor",
  "dominant-baseline",
  "alignment-baseline",
  "paint-order",
  "background-color",
  "border",
  "border-radius",
  "padding",
  "margin",
  "white-space",
]

/** The colour that shows behind an element; empty where there is none. */
export function effectiveBackground(element: Element | null): string {
  for (let current = element; current; current = current.parentElement) {
    const color = getComputedStyle(current).backgroundColor
    if (color && color !== "transparent" && !/[,/] ?0\)$/.test(color)) return color
  }
  return ""
}

function sizeOf(svg: SVGSVGElement) {
  const {width, height} = svg.viewBox.baseVal
  return width && height ? {width, height} : svg.getBoundingClientRect()
}

/** A drawing as a file of its own, on the background that it has in the page. */
export function serializeStyledSvg(svg: SVGSVGElement): string {
  const copy = svg.cloneNode(true) as SVGSVGElement
  const originals = [svg, ...svg.querySelectorAll("*")]
  for (const [index, element] of [copy, ...copy.querySelectorAll("*")].entries()) {
    const style = getComputedStyle(originals[index]!)
    for (const name of styleProperties) {
      const value = style.getPropertyValue(name)
      if (value) (element as SVGElement).style.setProperty(name, value, "important")
    }
  }
  copy.style.setProperty("margin", "0", "important")
  const {width, height} = sizeOf(svg)
  copy.setAttribute("xmlns", "http://www.w3.org/2000/svg")
  copy.setAttribute("width", String(width))
  copy.setAttribute("height", String(height))
  const background = effectiveBackground(svg)
  if (background) {
    const {x, y} = svg.viewBox.baseVal
    const area = document.createElementNS("http://www.w3.org/2000/svg", "rect")
    const place = {x, y, width, height, fill: background}
    for (const [name, value] of Object.entries(place)) area.setAttribute(name, String(value))
    copy.prepend(area)
  }
  return new XMLSerializer().serializeToString(copy)
}
