import {createTurns} from "../../../packages/core"
import {editorTexts} from "../../texts"
import type {DrawingReply, DrawingRequest} from "./frame"
import framePage from "./frame.html?url&no-inline"
import frameScript from "./frame.ts?worker&url"

/** How long it may take to draw one, in milliseconds, and before the first one on a busy computer to start. */
const timeLimit = 10_000
const startLimit = 30_000
/** For a drawing that nobody waits for any longer. */
const abandonedLimit = 500

/** Asks the frame for something, once. */
async function ask<Reply>(frame: HTMLIFrameElement, message: unknown, limit: AbortSignal) {
  const {port1, port2} = new MessageChannel()
  try {
    return await new Promise<Reply>((resolve, reject) => {
      port1.onmessage = ({data}) => resolve(data)
      limit.addEventListener("abort", () => reject(limit.reason))
      frame.contentWindow!.postMessage(message, "*", [port2])
    })
  } finally {
    // An open one stays for ever, at both ends.
    port1.close()
  }
}

/** A frame that may not reach the page has a process of its own: whatever it does, the window answers. */
async function openFrame() {
  const frame = document.createElement("iframe")
  frame.sandbox.add("allow-scripts")
  frame.inert = true
  frame.ariaHidden = "true"
  frame.style.cssText = "position:fixed;top:0;left:0;opacity:0;pointer-events:none"
  frame.src = framePage
  const loaded = new Promise(resolve => frame.addEventListener("load", resolve, {once: true}))
  document.body.append(frame)
  try {
    const script = await (await fetch(frameScript)).blob()
    await loaded
    await ask(frame, script, AbortSignal.timeout(startLimit))
    return frame
  } catch (error) {
    frame.remove()
    throw error
  }
}

let frame: HTMLIFrameElement | undefined

async function draw(request: DrawingRequest, signal: AbortSignal) {
  frame ??= await openFrame()
  const limit = new AbortController()
  const stop = () => limit.abort()
  const timer = setTimeout(stop, timeLimit)
  const abandon = () => setTimeout(stop, abandonedLimit)
  signal.addEventListener("abort", abandon)
  try {
    return await ask<DrawingReply>(frame, request, limit.signal)
  } catch (error) {
    frame.remove()
    frame = undefined
    throw error
  } finally {
    clearTimeout(timer)
    signal.removeEventListener("abort", abandon)
  }
}

const inTurn = createTurns()

/**
 * Draws a diagram beside the page, which goes on meanwhile, and answers its markup. Throws what the user is to read,
 * also when it takes too long.
 */
export async function drawBesidePage(request: DrawingRequest, signal: AbortSignal, locale?: string) {
  const reply = await inTurn(() => (signal.aborted ? {} : draw(request, signal))).catch(() => ({
    error: editorTexts(locale).diagrams.timeout,
  }))
  const {markup = "", duration = 0, error}: DrawingReply = reply
  if (error !== undefined) throw new Error(error)
  return {markup, duration}
}
