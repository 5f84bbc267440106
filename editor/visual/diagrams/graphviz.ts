import type {GraphvizReply, GraphvizRequest} from "../../../workers/graphviz.worker"
import {editorTexts} from "../../texts"
import {isDarkDiagramHost, readDiagramPalette} from "./palette"
import {keepLegible, makeReadable} from "./readable"
import type {DiagramRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Dense graphs can take minutes. The first one also waits for the library, on a busy computer for long. */
const timeLimit = 10_000
const startLimit = 20_000

let idle: Worker | undefined

const startWorker = () =>
  new Worker(new URL("../../../workers/graphviz.worker.ts", import.meta.url), {
    type: "module",
    name: "graphviz",
  })

/** Lays a graph out in a worker. An abort ends it, and so does the time limit. */
async function layOut(request: GraphvizRequest, signal: AbortSignal, locale?: string): Promise<string> {
  const timeout = AbortSignal.timeout(idle ? timeLimit : startLimit + timeLimit)
  const worker = idle ?? startWorker()
  idle = undefined
  const answered = new AbortController()
  const limit = AbortSignal.any([signal, timeout])
  try {
    const {svg, error} = await new Promise<GraphvizReply>((resolve, reject) => {
      const options = {signal: answered.signal}
      limit.addEventListener("abort", () => reject(limit.reason), options)
      worker.addEventListener("error", event => reject(new Error(event.message)), options)
      worker.addEventListener("message", ({data}: MessageEvent<GraphvizReply>) => resolve(data), options)
      worker.postMessage(request)
    })
    if (error !== undefined) throw new Error(error)
    idle ??= worker
    return svg!
  } catch (error) {
    throw timeout.aborted ? new Error(editorTexts(locale).diagrams.graphTimeout) : error
  } finally {
    answered.abort()
    if (idle !== worker) worker.terminate()
  }
}

const hasOwnColors = /color|filled|striped|wedged/i

/** In the page's colours. A graph that brings some of its own was made for black on white. */
function colorsFor(dot: string, target: Element): Omit<GraphvizRequest, "dot"> {
  if (!hasOwnColors.test(dot)) return {ink: readDiagramPalette(target).text, background: "transparent"}
  return {background: isDarkDiagramHost(target) ? "white" : "transparent"}
}

export const renderGraphviz: DiagramRenderer = async (target, source, {signal, locale}) => {
  const dot = stripCodeFence(source, ["dot", "graphviz"])
  const colors = colorsFor(dot, target)
  target.innerHTML = await layOut({dot, ...colors}, signal, locale)
  const svg = target.querySelector("svg")
  if (!svg) return
  makeReadable(svg, readDiagramPalette(target).background)
  keepLegible(svg)
}
