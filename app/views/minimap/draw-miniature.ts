import type {MinimapRow} from "../analysis/minimap-rows"

/** Between two lines, in pixels; less when there are too many. */
export const LINE_PITCH = 3
export const PADDING = 8

/** Draws lines of a text so small that only their shape can be seen. */
export function drawMiniature(canvas: HTMLCanvasElement, rows: readonly MinimapRow[], root: Element) {
  const {clientWidth: width, clientHeight: height} = canvas
  const context = canvas.getContext("2d")
  if (!context) return
  const ratio = devicePixelRatio || 1
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  context.scale(ratio, ratio)
  const style = getComputedStyle(root)
  const colors = {
    text: style.color,
    heading: style.getPropertyValue("--app-primary-color").trim() || style.color,
    code: style.getPropertyValue("--qz-link-color").trim() || "#5f94b8",
  }
  const pitch = Math.min(LINE_PITCH, Math.max(1, (height - PADDING) / Math.max(1, rows.length)))
  context.font = "2px monospace"
  context.textBaseline = "top"
  context.globalAlpha = 0.8
  for (const [index, {text, kind}] of rows.entries()) {
    context.fillStyle = colors[kind]
    const line = text.replaceAll("\t", "    ")
    context.fillText(line, PADDING / 2, PADDING / 2 + index * pitch, Math.max(1, width - PADDING))
  }
}
