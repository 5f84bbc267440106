import type {AgendaSide, OutlineArea} from "../packages/core/channels/pet"
import {companionTools} from "./bridge"

/** Soft edges end where they are half covered. */
const LEAST_ALPHA = 128
/** What shows of the page around the pet. */
const EDGE = 1

/** Boxes that show, as long as they do. */
const boxes = ["#tools", "#agenda", "#menu"]

function drawPage(context: OffscreenCanvasRenderingContext2D) {
  const drawing = document.querySelector<SVGSVGElement>("#pet > svg")!
  const {left, top, width} = drawing.getBoundingClientRect()
  const {width: drawn} = drawing.viewBox.baseVal
  context.save()
  context.translate(left, top)
  context.scale(width / drawn, width / drawn)
  context.lineJoin = context.lineCap = "round"
  for (const part of document.querySelectorAll<SVGUseElement>("#rim use")) {
    const {display, strokeWidth} = getComputedStyle(part)
    if (display === "none") continue
    const path = new Path2D(document.querySelector(part.href.baseVal)!.getAttribute("d")!)
    context.lineWidth = Number.parseFloat(strokeWidth) + 2 * EDGE
    context.fill(path)
    context.stroke(path)
  }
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
let isHeld = false

/** Tells the host what of the window is there. Nothing that moves leaves this form. */
export function tellOutline() {
  if (!companionTools || isHeld) return
  const scale = devicePixelRatio
  const [width, height] = [innerWidth, innerHeight].map(length => Math.round(length * scale))
  const context = new OffscreenCanvas(width!, height!).getContext("2d", {willReadFrequently: true})!
  context.scale(scale, scale)
  drawPage(context)
  const areas = coverWithAreas(context.getImageData(0, 0, width!, height!))
  const key = JSON.stringify(areas)
  if (key === last) return
  last = key
  companionTools.tellOutline(areas, (document.body.dataset.agendaSide ?? "") as AgendaSide)
}

/** The window gets another size, and its picture stands still for the eye: no outline fits until it is renewed. */
export function holdOutline() {
  isHeld = true
}

/** The browser asks for this many frames before the first of them is surely on the screen. */
const FRAMES_ON_THE_WAY = 5

/** Tells the outline once the page shows in its new size. */
export function renewOutline(frames = FRAMES_ON_THE_WAY) {
  if (frames) return void requestAnimationFrame(() => renewOutline(frames - 1))
  isHeld = false
  last = ""
  tellOutline()
}
