// Icons of the slash menu and the table tools, on a grid of 1024 units. Their shapes are outlines that are filled, so
// that an icon can be shown in one colour.

const icon = (body: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024" width="200" height="200">${body}</svg>`

/**
 * Draws a path as strokes without a fill. One path may hold several strokes, as each M starts a
 * new one. The explicit "none" matters: `takeTextColour` leaves such a fill alone, and without it
 * closed outlines would be filled in.
 */
const line = (path: string) =>
  `<path d="${path}" fill="none" stroke="currentColor" stroke-width="68" stroke-linecap="round" stroke-linejoin="round"/>`

/**
 * Fixed colours show only where `iconMarkup` is told to keep them; otherwise these fills give way
 * to the text's colour.
 */
const grey = "#7d8590"
const blue = "#2f81f7"
const red = "#d1383d"

/**
 * The opacity is an attribute of its own, apart from the fill, so a pale block differs from a full
 * one in a single colour too.
 */
const block = (x: number, y: number, width: number, height: number, fill: string, opacity = 1) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="24" fill="${fill}" fill-opacity="${opacity}"/>`

/** A frame of even strength around a rectangle. */
function frame(x: number, y: number, width: number, height: number, fill: string) {
  const strength = 64
  // The inner outline is cut out by the even-odd rule. For `frame(64, 128, 512, 768)` it starts at
  // 128, 192 and goes 640 down, 384 right and 640 up. Width and height must exceed 128, twice the
  // strength, or nothing is left to cut out.
  const inner = `M${x + strength} ${y + strength}v${height - 2 * strength}h${width - 2 * strength}v${2 * strength - height}z`
  return `<path d="M${x} ${y}h${width}v${height}h${-width}z${inner}" fill="${fill}" fill-rule="evenodd"/>`
}

/**
 * Each pair is one horizontal stroke, 203 units below the one before: four of them lie at 208,
 * 411, 614 and 817.
 */
const bars = (...ends: [from: number, to: number][]) =>
  icon(line(ends.map(([from, to], index) => `M${from} ${208 + index * 203}H${to}`).join("")))

/**
 * Leaves 128 units free on either side of the grid, of which the round ends of a stroke take 34.
 */
const [left, right] = [128, 896]

export const MENU_ICONS = {
  codeblock: icon(line("M128 208h768v608H128zM128 368h768M432 496l-96 96 96 96M592 496l96 96-96 96")),
  plantuml: icon(
    line("M368 144h288v192H368zM112 688h288v192H112zM624 688h288v192H624zM512 336v176M256 688V512h512v176"),
  ),
  math: icon(line("M592 272v-96H160l256 336-256 336h432v-96M720 608l160 208M880 608 720 816")),
  table: icon(
    `${line("M144 144h736v736H144zM144 624h736M512 384v496")}<path d="M144 144h736v240H144z" fill="currentColor"/>`,
  ),
  todo: icon(
    line(
      "m128 240 64 64 112-128M128 528l64 64 112-128M128 816l64 64 112-128M464 240h432M464 528h432M464 816h432",
    ),
  ),
  rightAddCol: icon(
    frame(64, 128, 512, 768, grey) +
      block(96, 352, 448, 56, grey) +
      block(96, 616, 448, 56, grey) +
      block(640, 128, 336, 768, blue, 0.22) +
      block(776, 392, 64, 240, blue) +
      block(688, 480, 240, 64, blue),
  ),
  delCol: icon(
    frame(48, 160, 928, 704, grey) +
      frame(320, 96, 384, 832, red) +
      `<path d="M422 467l45-45 45 45 45-45 45 45-45 45 45 45-45 45-45-45-45 45-45-45 45-45z" fill="${red}"/>`,
  ),
  leftAlign: bars([left, right], [left, 600], [left, right], [left, 600]),
  rightAlign: bars([left, right], [424, right], [left, right], [424, right]),
  centerAlign: bars([left, right], [left, right], [left, right], [left, right]),
  reshape: icon([128, 560].flatMap(y => [128, 560].map(x => block(x, y, 336, 336, grey))).join("")),
  delete: icon(
    line("M128 272h768M384 272V144h256v128M208 272l48 624h512l48-624M400 448v272M512 448v272M624 448v272"),
  ),
  copyTable: icon(line("M336 336h544v560H336zM208 688h-64V128h544v80M464 496h288M464 624h288M464 752h160")),
} as const
