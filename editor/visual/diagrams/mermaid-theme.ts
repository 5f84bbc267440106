import type {MermaidConfig} from "mermaid"
import {
  contrastTextColor,
  type DiagramPalette,
  diagramSeriesColors,
  isDarkDiagramHost,
  mixColor,
  readDiagramPalette,
} from "./palette"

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

/** The settings that draw a source in the colours of the page around an element. */
export const themeFor = (target: Element, source: string): MermaidConfig =>
  isDarkDiagramHost(target)
    ? {theme: "base", themeVariables: darkTheme(readDiagramPalette(target), source)}
    : {theme: "default", secure: asksForDark.test(source) ? ["theme"] : []}
