import {instance} from "@viz-js/viz"
import {errorMessage} from "../packages/core"

export interface GraphvizRequest {
  dot: string
  /** The colour of lines and letters, where the graph names none; default: black. */
  ink?: string
  /** What is behind them. */
  background: string
}

export interface GraphvizReply {
  svg?: string
  error?: string
}

const graphviz = instance()

addEventListener("message", async ({data}: MessageEvent<GraphvizRequest>) => {
  const {dot, ink, background} = data
  // Also when it is black: nodes would then be filled with it.
  const colors: Record<string, string> = ink ? {color: ink, fontcolor: ink} : {}
  const reply: GraphvizReply = {}
  try {
    reply.svg = (await graphviz).renderString(dot, {
      format: "svg",
      graphAttributes: {...colors, bgcolor: background},
      nodeAttributes: colors,
      edgeAttributes: colors,
    })
  } catch (error) {
    reply.error = errorMessage(error)
  }
  postMessage(reply)
})
