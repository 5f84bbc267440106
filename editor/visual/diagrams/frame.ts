/** What runs in the frame beside the page: it draws diagrams there, and answers their markup. */
import {sanitizeDrawing} from "../../markdown"
import {createPlace, type DiagramLook} from "./look"
import type {PictureRenderer} from "./renderer"
import {saidBy} from "./said-by"

/** Each kind's library loads with its first diagram. */
const renderers = {
  mermaid: async () => (await import("./mermaid")).renderMermaid,
  graphviz: async () => (await import("./graphviz")).renderGraphviz,
  flowchart: async () => (await import("./flowchart")).renderFlowchart,
  mindmap: async () => (await import("./mindmap")).renderMindmap,
  echarts: async () => (await import("./echarts")).renderChartPicture,
  abc: async () => (await import("./abc")).renderAbc,
} satisfies Record<string, () => Promise<PictureRenderer>>

export type DrawnBeside = keyof typeof renderers

export interface DrawingRequest {
  language: DrawnBeside
  source: string
  look: DiagramLook
  isStill?: boolean
}

export interface DrawingReply {
  markup?: string
  /** How long the page would have stood still, in milliseconds. */
  duration?: number
  error?: string
}

async function draw({language, source, look, isStill}: DrawingRequest): Promise<DrawingReply> {
  const place = createPlace(look)
  document.body.replaceChildren(place)
  try {
    const render = await renderers[language]()
    const startedAt = performance.now()
    await render(place, source, {isStill})
    const duration = performance.now() - startedAt
    const drawing = place.querySelector("svg")
    // The page does so once more, part by part, and takes no part that isn't safe.
    if (drawing) sanitizeDrawing(drawing)
    return {markup: drawing?.outerHTML, duration}
  } catch (error) {
    return {error: saidBy(error)}
  }
}

// A frame that nobody sees is never painted.
window.requestAnimationFrame = step => window.setTimeout(() => step(performance.now()))

addEventListener("message", async ({data, ports: [port]}: MessageEvent<DrawingRequest>) =>
  port!.postMessage(await draw(data)),
)
