import {instance} from "@viz-js/viz"
import {errorMessage} from "../packages/core"

export interface GraphvizRequest {
  dot: string
  /** The colour of lines and letters, and what is behind them, where the graph names none. */
  ink: string
  background: string
}

export interface GraphvizReply {
  svg?: string
  error?: string
}

const graphviz = instance()

addEventListener("message", async ({data}: MessageEvent<GraphvizRequest>) => {
  const {dot, ink, background} = data
  const colors = {color: ink, fontcolor: ink}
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
