/** The colours that an editor's theme gives to diagrams, all as "#rrggbb". */
export interface DiagramPalette {
  background: string
  surface: string
  codeBackground: string
  text: string
  mutedText: string
  accent: string
  highlight: string
  line: string
  border: string
}

export const DEFAULT_DIAGRAM_PALETTE: DiagramPalette = {
  background: "#282838",
  surface: "#2c2c47",
  codeBackground: "#1d1d26",
  text: "#acb7c4",
  mutedText: "#778493",
  accent: "#6f9fc4",
  highlight: "#8bb8d8",
  line: "#6f9fc4",
  border: "#4b4c5f",
}

/** For what has to stand on white, whatever the page. */
export const PAPER_PALETTE: DiagramPalette = {
  background: "#ffffff",
  surface: "#f6f8fa",
  codeBackground: "#eaeef2",
  text: "#1f2328",
  mutedText: "#636c76",
  accent: "#0969da",
  highlight: "#0969da",
  line: "#0969da",
  border: "#d0d7de",
}

const editorRoot = (element: Element) => element.closest<HTMLElement>(".qz-cmeditor")

/** Whether diagrams in an element stand on a dark page. */
export function isDarkDiagramHost(element: Element): boolean {
  const root = editorRoot(element)
  return root
    ? root.classList.contains("qz-dark")
    : element.ownerDocument.documentElement.classList.contains("dark")
}

const toHex = (channels: Iterable<number>) =>
  `#${Array.from(channels, channel => Math.round(channel).toString(16).padStart(2, "0")).join("")}`

/** Red, green and blue of a colour like "#6f9fc4", each 0 to 255. */
export const colorChannels = (color: string) =>
  [1, 3, 5].map(start => Number.parseInt(color.slice(start, start + 2), 16))

/** A colour between two others: the first one at 0, the second at 1. */
export function mixColor(a: string, b: string, factor: number): string {
  const share = Math.min(1, Math.max(0, factor))
  const other = colorChannels(b)
  return toHex(colorChannels(a).map((channel, index) => channel + (other[index]! - channel) * share))
}

/** The colour in which text reads well on another one. */
export function contrastTextColor(color: string): string {
  const [red = 0, green = 0, blue = 0] = colorChannels(color)
  return (299 * red + 587 * green + 114 * blue) / 1000 >= 150 ? "#171717" : "#f7f7f7"
}

/**
 * Themes usually have one accent only. What lies side by side or crosses is then told apart by those of these colours
 * that don't look like it.
 */
const companions = ["#d0a35c", "#7db58a", "#c58ab8", "#6f9fc4", "#d3866c", "#8f90d8"]

const looksLike = (a: string, b: string) => {
  const other = colorChannels(b)
  return Math.hypot(...colorChannels(a).map((channel, index) => channel - other[index]!)) < 70
}

/** Colours for what stands side by side in a diagram. */
export function diagramSeriesColors({accent, highlight, line, text}: DiagramPalette): string[] {
  if (new Set([accent, highlight, line]).size < 3)
    return [accent, ...companions.filter(color => !looksLike(color, accent))]
  const shades = [mixColor(accent, text, 0.24), mixColor(highlight, text, 0.34), mixColor(line, text, 0.44)]
  return [accent, highlight, line, ...shades]
}

const propertyName = (field: string) =>
  `--diagram-${field.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)}`

/** Gives the drawings in an element a palette. */
export function applyDiagramPalette(element: HTMLElement, palette: DiagramPalette) {
  for (const [field, color] of Object.entries(palette)) element.style.setProperty(propertyName(field), color)
}

/** The colours of the editor around an element. */
export function readDiagramPalette(element: Element): DiagramPalette {
  const page = element.ownerDocument
  const probe = page.createElement("span")
  probe.style.cssText = "position:fixed;visibility:hidden;pointer-events:none"
  ;(editorRoot(element) ?? page.documentElement).append(probe)
  // A painted pixel tells red, green and blue in whatever way the colour is written, also where the page shows through.
  const canvas = new OffscreenCanvas(1, 1).getContext("2d", {willReadFrequently: true})!
  const paint = (field: string, fallback: string) => {
    probe.style.color = `var(${propertyName(field)}, ${fallback})`
    canvas.fillStyle = getComputedStyle(probe).color
    canvas.fillRect(0, 0, 1, 1)
  }
  const read = ([field, fallback]: [string, string]) => {
    paint("background", DEFAULT_DIAGRAM_PALETTE.background)
    paint(field, fallback)
    return [field, toHex(canvas.getImageData(0, 0, 1, 1).data.subarray(0, 3))]
  }
  const palette = Object.fromEntries(Object.entries(DEFAULT_DIAGRAM_PALETTE).map(read))
  probe.remove()
  return palette as unknown as DiagramPalette
}
