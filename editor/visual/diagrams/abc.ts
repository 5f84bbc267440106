import abcjs, {type TuneObject} from "abcjs"
import {sanitizeDrawing} from "../../markdown"
import {keepLegible} from "./readable"
import type {DiagramRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Lines of music that are engraved in one go. Whoever types meanwhile doesn't notice as many. */
const pieceLength = 3

const idleMoment = () => new Promise(resolve => requestIdleCallback(resolve, {timeout: 200}))

const createSvg = <Name extends keyof SVGElementTagNameMap>(name: Name) =>
  document.createElementNS("http://www.w3.org/2000/svg", name)

/**
 * Where the pieces of a tune end: behind a line of music. The next one begins with that line again, which tells how far
 * apart the two stand, and what ties and slurs lead on from it.
 */
function pieceEnds({lines}: TuneObject): number[] {
  const music = lines.flatMap(({staff}, index) => (staff ? [index + 1] : []))
  const ends = music.filter((_, count) => count % pieceLength === pieceLength - 1)
  return ends.at(-1) === lines.length ? ends : [...ends, lines.length]
}

/** Engraves some lines of a tune. What surrounds all of them stands around the first and the last ones only. */
function engrave(target: HTMLElement, tune: TuneObject, from: number, to: number) {
  // Letters are measured in the page.
  const place = document.createElement("div")
  target.append(place)
  const [piece] = abcjs.renderAbc(place, "X:1\nK:C\n", {
    add_classes: true,
    paddingtop: 0,
    paddingbottom: 0,
    responsive: "resize",
    // The tune has been read already.
    afterParsing: piece =>
      Object.assign(piece, tune, {
        lines: tune.lines.slice(from, to),
        getMeterFraction: () => tune.getMeterFraction(),
      }),
  })
  const svg = place.querySelector("svg")!
  place.remove()
  sanitizeDrawing(svg)
  if (from) for (const name of ["meta-top", "staff-wrapper"]) svg.querySelector(`.abcjs-${name}`)?.remove()
  if (to < tune.lines.length) svg.querySelector(".abcjs-meta-bottom")?.remove()
  const {width, height} = svg.viewBox.baseVal
  const group = createSvg("g")
  group.append(...svg.querySelectorAll(":scope > g"))
  /** Where each line stands, the repeated one included. */
  const staves = piece.engraver!.staffgroups.map(({staffs}): number => staffs[0].absoluteY)
  return {group, staves, width, height}
}

/** Engraves a tune in ABC notation, piece by piece. */
export const renderAbc: DiagramRenderer = async (target, source, {signal}) => {
  const [tune] = abcjs.parseOnly(stripCodeFence(source, ["abc", "music", "abcjs"]))
  const groups: SVGGElement[] = []
  let [width, height, lastStaff, from] = [0, 0, 0, 0]
  for (const end of pieceEnds(tune)) {
    const piece = engrave(target, tune, from, end)
    const shift = from ? lastStaff - piece.staves[0]! : 0
    piece.group.setAttribute("transform", `translate(0 ${shift})`)
    groups.push(piece.group)
    width = Math.max(width, piece.width)
    height = piece.height + shift
    lastStaff = (piece.staves.at(-1) ?? 0) + shift
    from = end - 1
    await idleMoment()
    if (signal.aborted) return
  }
  const drawing = createSvg("svg")
  drawing.setAttribute("viewBox", `0 0 ${width} ${height}`)
  drawing.style.width = "100%"
  // Titles have no colour of their own.
  drawing.setAttribute("fill", "currentColor")
  target.append(drawing)
  // All at once, a long score would take as long to lay out.
  for (const group of groups) {
    drawing.append(group)
    await idleMoment()
  }
  keepLegible(drawing)
}
