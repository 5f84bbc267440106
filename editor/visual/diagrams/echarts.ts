import {type EChartsOption, init} from "echarts"
import JSON5 from "json5"
import {sanitizeHtml} from "../../markdown"
import {type DiagramPalette, diagramSeriesColors, isDarkDiagramHost, readDiagramPalette} from "./palette"
import type {DiagramRenderer, PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

type Option = Record<string, unknown>

const height = 360

const isOption = (value: unknown): value is Option =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Cleans what the library would insert as HTML or open in a window: texts of tooltips and of the view of the data, and
 * links, wherever they stand. Tooltips stay within the chart.
 */
function cleanOption(value: unknown, isHtml = false): unknown {
  if (Array.isArray(value)) return value.map(each => cleanOption(each, isHtml))
  if (typeof value === "string") return isHtml ? sanitizeHtml(value) : value
  if (!isOption(value)) return value
  const clean = ([key, each]: [string, unknown]) => {
    if (/link$/i.test(key) && typeof each === "string") return [key, /^https?:/i.test(each) ? each : ""]
    return [key, cleanOption(each, isHtml || key === "tooltip" || key === "dataView")]
  }
  const cleaned = Object.fromEntries(
    Object.entries(value)
      .filter(([key]) => !/^appendTo/.test(key))
      .map(clean),
  )
  if (isOption(cleaned.tooltip)) cleaned.tooltip = {...cleaned.tooltip, confine: true}
  return cleaned
}

/** The second option's values over those of the first, at every depth. */
function merge(base: Option, over: Option): Option {
  const merged = {...base}
  for (const [key, value] of Object.entries(over)) {
    const under = merged[key]
    merged[key] = isOption(under) && isOption(value) ? merge(under, value) : value
  }
  return merged
}

const axisTheme = ({text, border}: DiagramPalette): Option => {
  const line = {lineStyle: {color: border}}
  return {
    nameTextStyle: {color: text},
    axisLabel: {color: text},
    axisLine: line,
    axisTick: line,
    splitLine: line,
  }
}

/** Themes an option, or each of several, where there is any. */
function themeParts(option: Option, name: string, themeOf: (part: Option) => Option): Option {
  const themePart = (part: unknown) => (isOption(part) ? merge(themeOf(part), part) : part)
  const parts = option[name]
  return parts ? {...option, [name]: Array.isArray(parts) ? parts.map(themePart) : themePart(parts)} : option
}

/** Themes a chart, also where it is the base of several that are shown in turn. */
const themeChart = (option: Option, theme: (chart: Option) => Option): Option =>
  isOption(option.baseOption) ? {...option, baseOption: theme(option.baseOption)} : theme(option)

/** The library writes on these in one colour, whatever theirs are, or that of what surrounds the chart. */
function makeLabelsReadable(option: Option, {background, text}: DiagramPalette): Option {
  const label = {color: text, textBorderColor: background, textBorderWidth: 2}
  const themes: Record<string, Option> = {
    tree: {label},
    treemap: {label},
    funnel: {label},
    graph: {edgeLabel: {opacity: 1}},
  }
  return themeParts(option, "series", ({type}) => themes[String(type)] ?? {})
}

/** A chart in the colours of a dark editor, but for those that it names itself. */
function darken(option: Option, palette: DiagramPalette): Option {
  const {background, codeBackground, text, mutedText, accent} = palette
  const theme = {
    backgroundColor: background,
    color: diagramSeriesColors(palette),
    textStyle: {color: text},
    title: {textStyle: {color: text}, subtextStyle: {color: mutedText}},
    legend: {textStyle: {color: text}},
    tooltip: {backgroundColor: codeBackground, borderColor: accent, textStyle: {color: text}},
  }
  return ["xAxis", "yAxis"].reduce(
    (themed, name) => themeParts(themed, name, () => axisTheme(palette)),
    merge(theme, option),
  )
}

/** Resolves when an element can be seen; never while it can't. */
function untilSized(element: HTMLElement, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const observer = new ResizeObserver(() => {
      if (!element.clientWidth || !element.clientHeight) return
      observer.disconnect()
      resolve()
    })
    observer.observe(element)
    signal.addEventListener("abort", () => observer.disconnect())
  })
}

/** Draws a chart from its options, which are data: JSON, or the same with bare keys and single quotes. */
function drawChart(target: HTMLElement, box: HTMLElement, source: string, isAnimated: boolean) {
  const option = cleanOption(JSON5.parse(stripCodeFence(source, ["json", "js", "echarts"]))) as Option
  const isDark = isDarkDiagramHost(target)
  const chart = init(box, isDark ? "dark" : undefined, {renderer: "svg"})
  const palette = readDiagramPalette(target)
  const themed = themeChart(option, chart =>
    makeLabelsReadable(isDark ? darken(chart, palette) : chart, palette),
  )
  try {
    chart.setOption((isAnimated ? themed : {...themed, animation: false}) as EChartsOption)
    return chart
  } catch (error) {
    // It would try again with each frame.
    chart.dispose()
    throw error
  }
}

function createBox(target: HTMLElement) {
  const box = document.createElement("div")
  box.style.height = `${height}px`
  target.append(box)
  return box
}

/** A chart that has its final look at once, and shrinks with the page. */
export const renderChartPicture: PictureRenderer = (target, source) => {
  const chart = drawChart(target, createBox(target), source, false)
  // The chart takes its own parts with it.
  const svg = target.querySelector("svg")!.cloneNode(true) as SVGSVGElement
  const {width, height} = svg
  svg.setAttribute("viewBox", `0 0 ${width.baseVal.value} ${height.baseVal.value}`)
  svg.removeAttribute("style")
  target.replaceChildren(svg)
  chart.dispose()
}

/** A chart that answers the pointer, and follows the page's width. */
export const renderLiveChart: DiagramRenderer = async (target, source, {signal}) => {
  const box = createBox(target)
  await untilSized(box, signal)
  const chart = drawChart(target, box, source, true)
  const observer = new ResizeObserver(() => {
    if (box.clientWidth && box.clientHeight) chart.resize()
  })
  observer.observe(box)
  return () => {
    observer.disconnect()
    chart.dispose()
  }
}
