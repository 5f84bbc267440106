import {Transformer} from "markmap-lib/no-plugins"
import {Markmap} from "markmap-view"
import {frontMatterRange, sanitizeHtml} from "../../markdown"
import {diagramSeriesColors, isDarkDiagramHost, readDiagramPalette} from "./palette"
import type {PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

type IPureNode = ReturnType<Transformer["transform"]>["root"]

const height = 520
const margin = 8

/** The view inserts each node's content as HTML. */
const cleanTree = (node: IPureNode): IPureNode => ({
  ...node,
  content: sanitizeHtml(node.content),
  children: node.children.map(cleanTree),
})

/** Always gives a text the same one of several colours. */
function pickColor(text: string, colors: readonly string[]) {
  let hash = 0
  for (const character of text) hash = (hash * 31 + character.codePointAt(0)!) | 0
  return colors[Math.abs(hash) % colors.length]!
}

/** Draws a map in the page's colours. Its branches have the library's own, unless these are too dark for the page. */
function followPage(target: HTMLElement, svg: SVGSVGElement) {
  const palette = readDiagramPalette(target)
  svg.style.setProperty("--markmap-text-color", palette.text)
  svg.style.setProperty("--markmap-a-color", palette.accent)
  svg.style.setProperty("--markmap-code-color", palette.text)
  svg.style.setProperty("--markmap-code-bg", palette.codeBackground)
  if (!isDarkDiagramHost(target)) return {}
  const colors = diagramSeriesColors(palette)
  return {color: ({state}: {state: {path: string}}) => pickColor(state.path, colors)}
}

/** Leaves no empty room around a drawing. */
function crop(svg: SVGSVGElement) {
  const {x, y, width, height} = svg.getBBox()
  svg.setAttribute("viewBox", [x - margin, y - margin, width + 2 * margin, height + 2 * margin].join(" "))
  svg.setAttribute("width", String(Math.ceil(width + 2 * margin)))
  svg.removeAttribute("height")
  svg.style.removeProperty("width")
  svg.style.removeProperty("height")
}

/** Draws the outline of a Markdown text. */
export const renderMindmap: PictureRenderer = async (target, source, {isStill}) => {
  const text = stripCodeFence(source, ["mindmap", "markmap"])
  const {root} = new Transformer().transform(text.slice(frontMatterRange(text)?.to))
  const width = Math.max(1, Math.round(target.clientWidth || 800))
  const svg = document.createElementNS("http://www.w3.org/2000/svg", "svg")
  svg.setAttribute("width", String(width))
  svg.setAttribute("height", String(height))
  svg.setAttribute("viewBox", `0 0 ${width} ${height}`)
  // A picture: a press on it is one on the block.
  svg.style.cssText = `width:100%;height:${height}px;pointer-events:none`
  target.append(svg)
  const colors = followPage(target, svg)
  const size = isStill && {maxInitialScale: 1}
  const view = Markmap.create(svg, {duration: 0, zoom: false, pan: false, ...colors, ...size})
  await view.setData(cleanTree(root))
  await view.fit()
  if (isStill) crop(svg)
}
