/*
 * Turns graph tasks into results, and runs a queue that has a worker do them. A caller asks for a
 * layout or a drawing with a callback; the task waits under its kind until the worker is free, and
 * the answer goes to that callback.
 */
import {drawGraph, type GraphDrawing} from "./draw-graph"
import {layoutLinkGraph, type Point} from "./layout-link-graph"

/** What is done beside the page, so that nobody waits for it. */
export type GraphWork = {layout: Parameters<typeof layoutLinkGraph>} | {drawing: GraphDrawing}
type GraphResult = {points: Point[]} | {picture: ImageBitmap}

export function doGraphWork(work: GraphWork): GraphResult {
  if ("layout" in work) return {points: layoutLinkGraph(...work.layout)}
  const {width, height, ratio} = work.drawing
  // Rounded up, so that a fractional ratio cuts nothing off: 333 at 1.5 gives 500 pixels, not 499.
  const canvas = new OffscreenCanvas(Math.ceil(width * ratio), Math.ceil(height * ratio))
  drawGraph(canvas.getContext("2d")!, work.drawing)
  return {picture: canvas.transferToImageBitmap()}
}

/** Lays graphs out and draws them in the background. Of several tasks of a kind that wait, only the last is done. */
export function createGraphPainter() {
  const worker = new Worker(new URL("../../../workers/link-graph.worker.ts", import.meta.url), {
    type: "module",
  })
  type Task = {work: GraphWork; done(result: GraphResult): void}
  // By kind: a newer task replaces the waiting one, whose callback is then never called, but keeps
  // its turn.
  const waiting = new Map<string, Task>()
  let running: Task | undefined

  function next() {
    const [entry] = waiting
    if (running || !entry) return
    waiting.delete(entry[0])
    running = entry[1]
    worker.postMessage(running.work)
  }
  // Answers carry no mark of their task. They can be matched only because one task runs at a time.
  worker.onmessage = ({data}: MessageEvent<GraphResult>) => {
    const task = running
    // Cleared before the callback, which may ask for more work at once.
    running = undefined
    task?.done(data)
    next()
  }
  worker.onerror = event => {
    console.error("The link graph could not be drawn", event.message)
    // The failed task's callback is not called; the queue goes on with the next.
    running = undefined
    next()
  }
  function ask(kind: string, work: GraphWork, done: Task["done"]) {
    waiting.set(kind, {work, done})
    next()
  }

  return {
    layout: (layout: Parameters<typeof layoutLinkGraph>, done: (points: Point[]) => void) =>
      ask("layout", {layout}, result => "points" in result && done(result.points)),
    draw: (drawing: GraphDrawing, done: (picture: ImageBitmap) => void) =>
      ask("drawing", {drawing}, result => "picture" in result && done(result.picture)),
    dispose: () => worker.terminate(),
  }
}
