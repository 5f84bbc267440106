import {sanitizeIcon} from "../markdown/sanitize"

/** The most icons that are remembered: those of the program, and of the files of a large folder. */
const cacheSize = 512
const cache = new Map<string, string>()

/** The icon's own size goes, and with it what else would let it leave its box. */
function fitBox(svg: SVGSVGElement) {
  for (const name of ["width", "height", "style"]) svg.removeAttribute(name)
}

function takeTextColour(svg: SVGSVGElement) {
  for (const element of [svg, ...svg.querySelectorAll("[fill]")])
    if (element.getAttribute("fill") !== "none") element.removeAttribute("fill")
  if (!svg.hasAttribute("fill")) svg.setAttribute("fill", "currentColor")
}

function read(svg: string, keepColor: boolean): string {
  const content = sanitizeIcon(svg)
  const root = content.querySelector("svg")
  if (!root) return ""
  fitBox(root)
  if (!keepColor) takeTextColour(root)
  return root.outerHTML
}

/**
 * An SVG icon, made safe to show whoever drew it: it fills the box around it, and unless it keeps its own colours
 * it is drawn in the colour of the text around it.
 */
export function iconMarkup(svg: string, keepColor = false): string {
  const key = `${keepColor}${svg}`
  const known = cache.get(key)
  if (known !== undefined) return known
  const markup = read(svg, keepColor)
  if (cache.size >= cacheSize) cache.delete(cache.keys().next().value!)
  cache.set(key, markup)
  return markup
}
