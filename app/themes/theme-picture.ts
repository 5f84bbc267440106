/**
 * Draws a 320 by 180 sketch of the window as an SVG string and packs it into a data address, so
 * showing it takes no request. Rounded bars stand for text, and a colour variable that the theme
 * lacks turns grey.
 */
const line = (x: number, y: number, width: number, color: string, height = 5) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${height / 2}" fill="${color}"/>`

/** A small picture of the window in a theme's colours, as an image address. */
export function themePicture(variables: Readonly<Record<string, string>>, colors: readonly string[]): string {
  const color = (name: string) => variables[`--app-${name}`] ?? "#888"
  const text = color("font-color")
  const accent = color("primary-color")
  const files = [38, 54, 70, 86].map((y, index) => line(14, y, 42 - index * 6, text, 4)).join("")
  // Widths repeat every three bars: 150, 124, 98, 150, 124. The gap between 96 and 120 leaves room
  // for the accent bar at 108.
  const paragraphs = [72, 84, 96, 120, 132]
    .map((y, index) => line(100, y, 150 - (index % 3) * 26, text, 4))
    .join("")
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180">` +
    `<rect width="320" height="180" rx="10" fill="${color("title-bar-bg")}"/>` +
    `<rect y="22" width="74" height="158" fill="${color("left-tree-area-bg")}"/>` +
    `<rect x="74" y="22" width="246" height="158" fill="${color("middle-editor-area-bg")}"/>` +
    `<g opacity=".55">${files}${paragraphs}</g>` +
    line(100, 46, 96, text, 10) +
    line(100, 108, 64, accent, 4) +
    `<rect x="100" y="146" width="190" height="22" rx="5" fill="${colors[0]}" stroke="${accent}" stroke-opacity=".5"/>` +
    `</svg>`
  // Unencoded, the # of a hex colour would begin a fragment and cut the picture short.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}
