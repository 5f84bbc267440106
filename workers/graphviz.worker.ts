import {instance} from "@viz-js/viz"

export interface GraphvizRequest {
  dot: string
  background: string
}

export interface GraphvizReply {
  svg?: string
  error?: string
}

const graphviz = instance()

addEventListener("message", async ({data}: MessageEvent<GraphvizRequest>) => {
  const reply: GraphvizReply = {}
  try {
    reply.svg = (await graphviz).renderString(data.dot, {
      format: "svg",
      graphAttributes: {bgcolor: data.background},
    })
  } catch (error) {
    reply.error = error instanceof Error ? error.message : String(error)
  }
  postMessage(reply)
})
