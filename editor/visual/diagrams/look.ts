import {applyDiagramPalette, type DiagramPalette, isDarkDiagramHost, readDiagramPalette} from "./palette"

/** What a drawing takes from its place: colours, letters and the room that there is. */
export interface DiagramLook {
  isDark: boolean
  palette: DiagramPalette
  color: string
  font: string
  letterSpacing: string
  width: number
}

export function readLook(place: Element): DiagramLook {
  const {color, font, letterSpacing} = getComputedStyle(place)
  const palette = readDiagramPalette(place)
  return {isDark: isDarkDiagramHost(place), palette, color, font, letterSpacing, width: place.clientWidth}
}

/** A place with the look of another one, which may be in another page. */
export function createPlace({isDark, palette, width, ...style}: DiagramLook): HTMLElement {
  const place = document.createElement("div")
  place.className = `qz-cmeditor ${isDark ? "qz-dark" : "qz-light"}`
  Object.assign(place.style, style, width && {width: `${width}px`})
  applyDiagramPalette(place, palette)
  return place
}
