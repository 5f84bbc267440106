import type {OutlineArea} from "../packages/core/channels/pet"
import {companionTools} from "./bridge"

/** Soft edges end where they are half covered: behind them is the browser's white. */
const LEAST_ALPHA = 128

/** Boxes that show, as long as they do. */
const boxes = ["#tools", "#agenda", "#menu"]

function drawPage(context: OffscreenCanvasRenderingContext2D) {
  const rim = document.querySelector<SVGPathElement>(".rim")!
  const {left, top, width} = rim.ownerSVGElement!.getBoundingClientRect()
  const {width: drawn} = rim.ownerSVGElement!.viewBox.baseVal
  context.save()
  context.translate(left, top)
  context.scale(width / drawn, width / drawn)
  const path = new Path2D(rim.getAttribute("d")!)
  context.lineWidth = 8
  context.lineJoin = "round"
  context.fill(path)
  context.stroke(path)
  context.restore()
  for (const selector of boxes) {
    const box = document.querySelector<HTMLElement>(selector)!
    const style = getComputedStyle(box)
    if (style.display === "none" || style.opacity === "0") continue
    const {x, y, width, height} = box.getBoundingClientRect()
    context.beginPath()
    context.roundRect(x, y, width, height, Number.parseFloat(style.borderRadius))
    context.fill()
  }
}

/** Covers what is drawn with areas, one for equal runs of neighbouring rows. */
function coverWithAreas({data, width, height}: ImageData): OutlineArea[] {
  const areas: OutlineArea[] = []
  let above = new Map<string, OutlineArea>()
  for (let y = 0; y < height; y++) {
    const row = new Map<string, OutlineArea>()
    for (let x = 0; x < width; x++) {
      const start = x
      while (x < width && data[(y * width + x) * 4 + 3]! >= LEAST_ALPHA) x++
      if (x === start) continue
      const key = `${start} ${x}`
      const area: OutlineArea = above.get(key) ?? [start, y, x - start, 0]
      if (!area[3]++) areas.push(area)
      row.set(key, area)
    }
    above = row
  }
  return areas
}

let last = ""

/** Tells the host what of the window is there. Nothing that moves leaves this form. */
export function tellOutline() {
  if (!companionTools) return
  const scale = devicePixelRatio
  const [width, height] = [innerWidth, innerHeight].map(length => Math.round(length * scale))
  const context = new OffscreenCanvas(width!, height!).getContext("2d", {willReadFrequently: true})!
  context.scale(scale, scale)
  drawPage(context)
  const areas = coverWithAreas(context.getImageData(0, 0, width!, height!))
  const key = JSON.stringify(areas)
  if (key === last) return
  last = key
  companionTools.tellOutline(areas)
}

/** The browser asks for this many frames before the first of them is surely on the screen. */
const FRAMES_ON_THE_WAY = 5

/** Tells the outline, which the host has taken back, once the page shows in its new size. */
export function renewOutline(frames = FRAMES_ON_THE_WAY) {
  if (frames) return void requestAnimationFrame(() => renewOutline(frames - 1))
  last = ""
  tellOutline()
}
