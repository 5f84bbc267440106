import {doGraphWork, type GraphWork} from "../app/workbench/graph/picture"

addEventListener("message", ({data}: MessageEvent<GraphWork>) => {
  const result = doGraphWork(data)
  postMessage(result, {transfer: "picture" in result ? [result.picture] : []})
})
