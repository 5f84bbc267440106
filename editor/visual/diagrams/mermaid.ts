import mermaid from "mermaid"
import {themeFor} from "./mermaid-theme"
import {readDiagramPalette} from "./palette"
import {keepGroundsQuiet, keepLegible, makeReadable} from "./readable"
import type {PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

async function draw(target: HTMLElement, source: string) {
  // Some would be drawn for a large screen, and shrunk until nobody can read them.
  const width = Math.max(480, target.clientWidth)
  mermaid.initialize({
    startOnLoad: false,
    suppressErrorRendering: true,
    securityLevel: "strict",
    gantt: {useWidth: width},
    packet: {bitWidth: Math.min(32, Math.floor(width / 32) - 1)},
    ...themeFor(target, source),
  })
  const id = `m-${crypto.randomUUID()}`
  try {
    const {svg} = await mermaid.render(id, source)
    target.innerHTML = svg
  } finally {
    // After an error the renderer leaves its workplace behind.
    for (const prefix of ["d", "i"]) document.getElementById(prefix + id)?.remove()
  }
}

/** As large as it was drawn, unless the page is narrower. */
function sizeDrawing(svg: SVGSVGElement) {
  const {width, height} = svg.viewBox.baseVal
  if (width <= 0 || height <= 0) return
  svg.setAttribute("width", String(Math.ceil(width)))
  svg.setAttribute("height", String(Math.ceil(height)))
  svg.style.width = `${Math.ceil(width)}px`
  // The renderer's own limit is the drawing's width.
  svg.style.maxWidth = "100%"
}

/** Leaves out dates of a chart's axis that would stand over the one before. */
function thinOutDates(svg: SVGSVGElement) {
  let [row, end] = [0, 0]
  for (const date of svg.querySelectorAll("text:not([class])[text-anchor=middle]")) {
    const {left, right, top} = date.getBoundingClientRect()
    if (top === row && left < end + 4) date.remove()
    else [row, end] = [top, right]
  }
}

/** Names of flows go above the flows, which would cover them. */
const raiseNames = (svg: SVGSVGElement) => {
  const names = svg.querySelector(".node-labels")
  names?.parentElement?.append(names)
}

export const renderMermaid: PictureRenderer = async (target, source) => {
  const text = stripCodeFence(source, ["mermaid"])
  await draw(target, text)
  const svg = target.querySelector("svg")
  if (!svg) return
  sizeDrawing(svg)
  if (/^\s*gantt\b/m.test(text)) thinOutDates(svg)
  raiseNames(svg)
  const {background} = readDiagramPalette(target)
  // Coloured boxes behind a sequence's messages.
  keepGroundsQuiet(svg.querySelectorAll("rect.rect"), background)
  makeReadable(svg, background)
  keepLegible(svg)
}
