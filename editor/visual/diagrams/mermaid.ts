import mermaid, {type MermaidConfig} from "mermaid"
import {
  contrastTextColor,
  type DiagramPalette,
  isDarkDiagramHost,
  mixColor,
  readDiagramPalette,
} from "./palette"
import type {DiagramRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** How much of the page shows through each slice: neighbours stand apart. */
const pieShades = [0.35, 0.75, 0.5, 0.85, 0.4, 0.7, 0.55, 0.8, 0.45, 0.65, 0.6, 0.9]

/** What lies side by side or crosses is told apart by these colours, beside the page's own. */
const companions = ["#d0a35c", "#7db58a", "#c58ab8", "#d3866c", "#8f90d8"]

/** Colours that the renderer numbers, for as many kinds of things as it tells apart. */
const numbered = (name: string, colorOf: (index: number) => string) =>
  Object.fromEntries(Array.from({length: 12}, (_, index) => [`${name}${index}`, colorOf(index)]))

const darkTheme = (palette: DiagramPalette) => {
  const {background, surface, codeBackground, text, mutedText, accent, highlight, line, border} = palette
  const series = [accent, ...companions]
  const seriesColor = (index: number) => series[index % series.length]!
  /** Behind the page's own letters. */
  const groundColor = (index: number) => mixColor(background, seriesColor(index), pieShades[index]! / 2)
  const slices = pieShades.map((share, index) => [`pie${index + 1}`, mixColor(accent, background, share)])
  return {
    ...Object.fromEntries(slices),
    pieStrokeColor: background,
    pieOuterStrokeColor: border,
    pieSectionTextColor: text,
    background,
    primaryColor: codeBackground,
    primaryTextColor: text,
    primaryBorderColor: accent,
    secondaryColor: surface,
    tertiaryColor: surface,
    textColor: text,
    lineColor: line,
    actorBkg: codeBackground,
    actorBorder: accent,
    actorTextColor: text,
    actorLineColor: line,
    signalColor: text,
    signalTextColor: text,
    labelBoxBkgColor: codeBackground,
    labelBoxBorderColor: accent,
    labelTextColor: text,
    loopTextColor: text,
    noteBkgColor: surface,
    noteBorderColor: border,
    noteTextColor: text,
    activationBkgColor: surface,
    activationBorderColor: accent,
    sectionBkgColor: surface,
    altSectionBkgColor: codeBackground,
    gridColor: mutedText,
    taskBkgColor: accent,
    taskTextColor: contrastTextColor(accent),
    taskTextOutsideColor: text,
    activeTaskBkgColor: highlight,
    activeTaskBorderColor: highlight,
    doneTaskBkgColor: border,
    doneTaskBorderColor: mutedText,
    critBkgColor: "#9b3b3b",
    critBorderColor: "#d96a6a",
    taskTextDarkColor: text,
    // Time lines, mind maps, boards, tree maps, radars.
    ...numbered("cScale", groundColor),
    ...numbered("cScaleInv", seriesColor),
    ...numbered("cScalePeer", seriesColor),
    ...numbered("cScaleLabel", () => text),
    ...numbered("git", seriesColor),
    ...numbered("gitInv", () => background),
    ...numbered("gitBranchLabel", index => contrastTextColor(seriesColor(index))),
    commitLabelColor: text,
    commitLabelBackground: codeBackground,
    tagLabelColor: text,
    tagLabelBackground: codeBackground,
    tagLabelBorder: accent,
    rowOdd: codeBackground,
    rowEven: surface,
    radar: {curveOpacity: 0.7, axisColor: mutedText, graticuleColor: mutedText, graticuleOpacity: 0.12},
    packet: {
      startByteColor: mutedText,
      endByteColor: mutedText,
      labelColor: text,
      titleColor: text,
      blockStrokeColor: accent,
      blockFillColor: codeBackground,
    },
    xyChart: {plotColorPalette: series.join()},
  }
}

const themeFor = (target: Element): MermaidConfig =>
  isDarkDiagramHost(target)
    ? {
        theme: "base",
        themeVariables: darkTheme(readDiagramPalette(target)),
      }
    : {theme: "default"}

/** The renderer is set up for the whole page before each drawing, so one waits for the other. */
let queue: Promise<unknown> = Promise.resolve()

async function draw(target: HTMLElement, source: string) {
  mermaid.initialize({
    startOnLoad: false,
    suppressErrorRendering: true,
    securityLevel: "strict",
    // As wide as the page: else it would be drawn for a large screen, and shrunk until nobody can read it.
    gantt: {useWidth: Math.max(480, target.clientWidth)},
    ...themeFor(target),
  })
  const id = `m-${crypto.randomUUID()}`
  try {
    const {svg} = await mermaid.render(id, source)
    target.innerHTML = svg
  } finally {
    // After an error the renderer leaves its workplace behind.
    for (const prefix of ["d", "i"]) document.getElementById(prefix + id)?.remove()
  }
}

/** As large as it was drawn, unless the page is narrower. */
function sizeDrawing(svg: SVGSVGElement) {
  const {width, height} = svg.viewBox.baseVal
  if (width <= 0 || height <= 0) return
  svg.setAttribute("width", String(Math.ceil(width)))
  svg.setAttribute("height", String(Math.ceil(height)))
  svg.style.width = `${Math.ceil(width)}px`
  // The renderer's own limit is the drawing's width.
  svg.style.maxWidth = "100%"
}

export const renderMermaid: DiagramRenderer = async (target, source, {signal}) => {
  const text = stripCodeFence(source, ["mermaid"])
  const turn = queue.then(() => (signal.aborted ? undefined : draw(target, text)))
  queue = turn.catch(() => undefined)
  await turn
  const svg = target.querySelector("svg")
  if (svg) sizeDrawing(svg)
}
