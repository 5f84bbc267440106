import flowchart from "flowchart.js"
import {isDarkDiagramHost, readDiagramPalette} from "./palette"
import {keepLegible} from "./readable"
import type {PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Lines are wider than the box that holds their middle. */
const margin = 4

const drawing = {
  "line-width": 2,
  "text-margin": 10,
  "font-color": "#333",
  "line-color": "#bbb",
  "element-color": "#bbb",
  fill: "white",
  "yes-text": "yes",
  "no-text": "no",
  "arrow-end": "block",
  scale: 1,
}

function darkColors(target: HTMLElement) {
  const {text, line, surface} = readDiagramPalette(target)
  return {"font-color": text, "line-color": line, "element-color": line, fill: surface}
}

/** The library's types leave out what a chart is made of. */
interface Chart {
  symbols: Record<string, {function?: string | null}>
  drawSVG(container: HTMLElement, options: typeof drawing): void
}

/** Gives a chart arrowheads of its own. The library draws each shape once a page, into the first chart that has it. */
function ownArrowheads(svg: SVGSVGElement) {
  for (const use of svg.querySelectorAll<SVGUseElement>("marker use")) {
    const shape = document.getElementById(use.href.baseVal.slice(1))!.cloneNode() as Element
    shape.removeAttribute("id")
    for (const {localName, value} of use.attributes)
      if (localName !== "href") shape.setAttribute(localName, value)
    use.replaceWith(shape)
  }
}

export const renderFlowchart: PictureRenderer = (target, source) => {
  const chart = flowchart.parse(stripCodeFence(source, ["flowchart", "flow"])) as unknown as Chart
  // A symbol may name a function of the page for its clicks.
  for (const symbol of Object.values(chart.symbols)) symbol.function = null
  const inner = document.createElement("div")
  target.append(inner)
  chart.drawSVG(inner, {...drawing, ...(isDarkDiagramHost(target) && darkColors(target))})
  const svg = inner.querySelector("svg")
  if (!svg) return
  ownArrowheads(svg)
  target.replaceChildren(svg)
  const {x, y, width, height} = svg.getBBox()
  const place = [x - margin, y - margin, width + 2 * margin, height + 2 * margin]
  svg.setAttribute("viewBox", place.join(" "))
  svg.setAttribute("width", String(place[2]))
  svg.setAttribute("height", String(place[3]))
  keepLegible(svg)
}
