import {onScopeDispose, type Ref, watch} from "vue"
import type {DrawnNode, GraphDrawing} from "./draw-graph"
import {createGraphPainter} from "./picture"

/** Milliseconds without a movement before the picture is drawn anew. */
const REST = 90
/** How much is drawn beyond each edge, as a part of the size, so that moving shows no gap at once. */
const BEYOND = 0.25

interface Picture {
  nodes: DrawnNode[]
  edges: GraphDrawing["edges"]
  view: GraphDrawing["view"]
  width: number
  height: number
}

const colourVariables: GraphDrawing["colours"] = {
  node: "var(--wb-accent-strong)",
  attachment: "var(--wb-ink-faint)",
  selected: "var(--wb-warning)",
  edge: "var(--wb-line-strong)",
  activeEdge: "var(--wb-warning)",
  title: "var(--wb-ink)",
  ground: "var(--app-left-sider-bg)",
}

/** The colours as the element shows them now. */
function coloursOf(element: HTMLElement): GraphDrawing["colours"] {
  const probe = document.createElement("i")
  element.append(probe)
  const entries = Object.entries(colourVariables).map(([name, colour]) => {
    probe.style.color = colour
    return [name, getComputedStyle(probe).color]
  })
  probe.remove()
  return Object.fromEntries(entries)
}

/**
 * Shows the graph in a canvas. While it is moved, its last picture moves along as a layer; a sharp one replaces that
 * when it rests.
 */
export function useGraphPicture(
  canvas: Ref<HTMLCanvasElement | null>,
  picture: () => Picture,
  look: () => unknown,
) {
  const painter = createGraphPainter()
  let drawn: GraphDrawing["view"] | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function place() {
    if (!canvas.value || !drawn) return
    const {view} = picture()
    const scale = view.zoom / drawn.zoom
    canvas.value.style.transform = `translate(${view.x - drawn.x * scale}px, ${view.y - drawn.y * scale}px) scale(${scale})`
  }

  function draw() {
    clearTimeout(timer)
    const element = canvas.value
    if (!element) return
    const {nodes, edges, view, width, height} = picture()
    const [left, top] = [width * BEYOND, height * BEYOND]
    const seen = {...view}
    const drawing: GraphDrawing = {
      nodes,
      edges,
      view: {x: view.x + left, y: view.y + top, zoom: view.zoom},
      width: width + 2 * left,
      height: height + 2 * top,
      ratio: devicePixelRatio,
      colours: coloursOf(element.parentElement!),
      font: `11px ${getComputedStyle(element).fontFamily}`,
    }
    painter.draw(drawing, bitmap => {
      element.width = bitmap.width
      element.height = bitmap.height
      element.getContext("bitmaprenderer")!.transferFromImageBitmap(bitmap)
      Object.assign(element.style, {
        left: `${-left}px`,
        top: `${-top}px`,
        width: `${drawing.width}px`,
        height: `${drawing.height}px`,
        transformOrigin: `${left}px ${top}px`,
      })
      drawn = seen
      place()
    })
  }

  watch(
    () => ({...picture().view}),
    () => {
      place()
      clearTimeout(timer)
      timer = setTimeout(draw, REST)
    },
  )
  watch(() => [picture().nodes, picture().edges, picture().width, picture().height, look()], draw, {
    flush: "post",
    immediate: true,
  })
  onScopeDispose(() => {
    clearTimeout(timer)
    painter.dispose()
  })
  return painter
}
