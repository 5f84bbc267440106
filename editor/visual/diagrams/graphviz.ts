import {instance} from "@viz-js/viz"
import {isDarkDiagramHost, readDiagramPalette} from "./palette"
import {keepLegible, makeReadable} from "./readable"
import type {PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

let graphviz: ReturnType<typeof instance> | undefined

const hasOwnColors = /color|filled|striped|wedged/i

/** In the page's colours. A graph that brings some of its own was made for black on white. */
function colorsFor(dot: string, target: Element) {
  if (hasOwnColors.test(dot))
    return {graphAttributes: {bgcolor: isDarkDiagramHost(target) ? "white" : "transparent"}}
  const ink = readDiagramPalette(target).text
  // Not for the graph alone: nodes would then be filled with black.
  const colors = {color: ink, fontcolor: ink}
  return {
    graphAttributes: {...colors, bgcolor: "transparent"},
    nodeAttributes: colors,
    edgeAttributes: colors,
  }
}

export const renderGraphviz: PictureRenderer = async (target, source) => {
  const dot = stripCodeFence(source, ["dot", "graphviz"])
  graphviz ??= instance()
  try {
    target.innerHTML = (await graphviz).renderString(dot, {format: "svg", ...colorsFor(dot, target)})
  } catch (error) {
    // It may be left in any state.
    graphviz = undefined
    throw error
  }
  const svg = target.querySelector("svg")
  if (!svg) return
  makeReadable(svg, readDiagramPalette(target).background)
  keepLegible(svg)
}
