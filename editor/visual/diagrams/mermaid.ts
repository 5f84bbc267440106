import mermaid, {type MermaidConfig} from "mermaid"
import {
  contrastTextColor,
  type DiagramPalette,
  diagramSeriesColors,
  isDarkDiagramHost,
  mixColor,
  readDiagramPalette,
} from "./palette"
import {keepGroundsQuiet, keepLegible, makeReadable} from "./readable"
import type {DiagramRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Colours that the renderer numbers, from 0 or 1 on, for as many kinds of things as it tells apart. */
const numbered = (name: string, colorOf: (index: number) => string) =>
  Object.fromEntries(Array.from({length: 13}, (_, index) => [`${name}${index}`, colorOf(index)]))

/** What the newer kinds of diagrams tell apart, as the names of its colours begin. */
const eventParts = ["emUi", "emProcessor", "emReadModel", "emCommand", "emEvent"]
const domains = ["cynefinComplex", "cynefinComplicated", "cynefinChaotic", "cynefinClear", "cynefinConfusion"]
const elements = [
  "c4Person",
  "c4SoftwareSystem",
  "c4Container",
  "c4Component",
  "c4InfrastructureNode",
  "c4External",
]

const darkTheme = (palette: DiagramPalette, source: string) => {
  const {background, surface, codeBackground, text, mutedText, accent, highlight, line, border} = palette
  const series = diagramSeriesColors(palette)
  const seriesColor = (index: number) => series[index % series.length]!
  /** Behind the page's own letters. What comes after a round of colours has them again, darker. */
  const groundColor = (index: number, share = 0.35) =>
    mixColor(background, seriesColor(index), index < series.length ? share : share / 2)
  const named = (part: string, names: readonly string[], colorOf: (index: number) => string) =>
    Object.fromEntries(names.map((name, index) => [name + part, colorOf(index)]))
  return {
    ...numbered("pie", index => groundColor(index, 0.6)),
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
    excludeBkgColor: surface,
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
    // Time lines, mind maps, boards and tree maps write on them; radars draw with them.
    ...numbered("cScale", index => (/^\s*radar/m.test(source) ? seriesColor(index) : groundColor(index))),
    ...numbered("cScaleInv", seriesColor),
    ...numbered("cScalePeer", seriesColor),
    ...numbered("cScaleLabel", () => text),
    ...numbered("git", seriesColor),
    ...numbered("gitInv", () => text),
    ...numbered("gitBranchLabel", index => contrastTextColor(seriesColor(index))),
    commitLabelColor: text,
    commitLabelBackground: codeBackground,
    tagLabelColor: text,
    tagLabelBackground: codeBackground,
    tagLabelBorder: accent,
    rowOdd: codeBackground,
    rowEven: surface,
    ...numbered("venn", seriesColor),
    vennTitleTextColor: text,
    vennSetTextColor: text,
    treeViewLabelColor: text,
    treeViewLineColor: line,
    railroadTerminalFill: groundColor(0),
    emSwimlaneBackgroundOdd: surface,
    emSwimlaneBackgroundStroke: border,
    ...named("Fill", eventParts, groundColor),
    ...named("Stroke", eventParts, seriesColor),
    ...named("Bg", domains, groundColor),
    ...named("Color", elements, () => text),
    ...named("Border", elements, seriesColor),
    c4BoundaryColor: mutedText,
    radar: {curveOpacity: 0.35, axisColor: mutedText, graticuleColor: mutedText, graticuleOpacity: 0.12},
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

/** A source that asks for a theme for dark pages: on a light one nobody would see its lines. */
const asksForDark = /theme['"]?\s*:\s*['"]?(?:[\w-]+-)?dark\b/

const themeFor = (target: Element, source: string): MermaidConfig =>
  isDarkDiagramHost(target)
    ? {theme: "base", themeVariables: darkTheme(readDiagramPalette(target), source)}
    : {theme: "default", secure: asksForDark.test(source) ? ["theme"] : []}

/** The renderer is set up for the whole page before each drawing, so one waits for the other. */
let queue: Promise<unknown> = Promise.resolve()

async function draw(target: HTMLElement, source: string) {
  // Some would be drawn for a large screen, and shrunk until nobody can read them.
  const width = Math.max(480, target.clientWidth)
  mermaid.initialize({
    startOnLoad: false,
    suppressErrorRendering: true,
    securityLevel: "strict",
    gantt: {useWidth: width},
    packet: {bitWidth: Math.min(32, Math.floor(width / 32) - 1)},
    ...themeFor(target, source),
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

/** Leaves out dates of a chart's axis that would stand over the one before. */
function thinOutDates(svg: SVGSVGElement) {
  let [row, end] = [0, 0]
  for (const date of svg.querySelectorAll("text:not([class])[text-anchor=middle]")) {
    const {left, right, top} = date.getBoundingClientRect()
    if (top === row && left < end + 4) date.remove()
    else [row, end] = [top, right]
  }
}

/** Names of flows go above the flows, which would cover them. */
const raiseNames = (svg: SVGSVGElement) => {
  const names = svg.querySelector(".node-labels")
  names?.parentElement?.append(names)
}

export const renderMermaid: DiagramRenderer = async (target, source, {signal}) => {
  const text = stripCodeFence(source, ["mermaid"])
  const turn = queue.then(() => (signal.aborted ? undefined : draw(target, text)))
  queue = turn.catch(() => undefined)
  await turn
  const svg = target.querySelector("svg")
  if (!svg) return
  sizeDrawing(svg)
  if (/^\s*gantt\b/m.test(text)) thinOutDates(svg)
  raiseNames(svg)
  const {background} = readDiagramPalette(target)
  // Coloured boxes behind a sequence's messages.
  keepGroundsQuiet(svg.querySelectorAll("rect.rect"), background)
  makeReadable(svg, background)
  keepLegible(svg)
}
