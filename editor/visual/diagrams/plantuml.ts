import {plantumlCodec} from "../../markdown/plantuml"
import {editorTexts} from "../../texts"
import {type DiagramPalette, isDarkDiagramHost, PAPER_PALETTE, readDiagramPalette} from "./palette"
import type {DiagramRenderer} from "./renderer"
import {showWaiting} from "./waiting"

const timeLimit = 30_000

const classDefinition = /^\s*(?:abstract\s+)?(?:class|enum|interface)\s+["\w]/m

const boxes = [
  "object",
  "usecase",
  "component",
  "artifact",
  "database",
  "cloud",
  "storage",
  "rectangle",
  "card",
  "node",
  "boundary",
  "control",
  "entity",
  "interface",
  "queue",
  "stack",
  "collections",
  "agent",
  "file",
  "folder",
  "state",
  "partition",
  "legend",
  "sequenceDivider",
  "sequenceReference",
  "sequenceBox",
]

/** What would be black. */
const strokes = [
  "activityStart",
  "activityEnd",
  "activityBar",
  "swimlaneBorder",
  "stateStart",
  "stateEnd",
  "stateBar",
  "sequenceGroupBorder",
  "sequenceLifeLineBorder",
]

/** The lines that draw a diagram in an editor's colours. */
function buildPlantumlSkinparams(
  palette: DiagramPalette,
  isClassDiagram: boolean,
  isDark: boolean,
): string[] {
  const {background, surface, codeBackground, text, mutedText, accent, highlight, line, border} = palette
  const box = (name: string, fill: string, edge: string, font = text) => ({
    [`${name}BackgroundColor`]: fill,
    [`${name}BorderColor`]: edge,
    [`${name}FontColor`]: font,
  })
  const parameters = {
    backgroundColor: background,
    shadowing: false,
    defaultFontColor: text,
    TitleFontColor: highlight,
    TitleFontSize: 16,
    Padding: 8,
    RoundCorner: isDark ? 8 : 6,
    nodesep: isClassDiagram ? 58 : 36,
    ranksep: isClassDiagram ? 54 : 34,
    ArrowThickness: isDark ? 1.2 : 1,
    ArrowColor: line,
    ArrowFontColor: text,
    ...box("class", surface, accent),
    classBorderThickness: 1,
    classFontSize: 13,
    classAttributeFontColor: text,
    classAttributeFontSize: 12,
    classStereotypeFontColor: mutedText,
    classHeaderBackgroundColor: codeBackground,
    ...Object.assign({}, ...boxes.map(name => box(name, surface, accent))),
    // Older servers paint "transparent" white.
    ...box("package", background, border, highlight),
    ...box("frame", background, border, highlight),
    ...box("actor", codeBackground, accent),
    ...box("participant", surface, accent),
    sequenceGroupBackgroundColor: surface,
    sequenceReferenceHeaderBackgroundColor: codeBackground,
    stateAttributeFontColor: text,
    ...Object.fromEntries(strokes.map(name => [`${name}Color`, line])),
    ...box("note", codeBackground, border),
    ...box("activity", surface, accent),
    ...box("activityDiamond", surface, accent),
  }
  const lines = Object.entries(parameters).map(([name, value]) => `skinparam ${name} ${value}`)
  return isClassDiagram ? [...lines, "hide circle", "hide empty members"] : lines
}

/** The name of a parameter that colours something. */
const colorName = "(?:shadowing|ArrowColor|\\w*(?:Background|Border|Font|Text)Color)\\b"
const colorParameter = new RegExp(`^[ \\t]*skinparam\\s+${colorName}.*\\n?`, "gim")
const parameterGroup = /^[ \t]*skinparam\s+\w+.*\{[^}]*\}/gim
const colorInGroup = new RegExp(`^[ \\t]*${colorName}.*\\n`, "gim")

/** Colours of a source's own give way to those of the editor. */
const withoutColors = (source: string) =>
  source.replace(colorParameter, "").replace(parameterGroup, group => group.replace(colorInGroup, ""))

const opening = /^@start([a-z]+).*$/im

/** The kinds of diagrams that know such lines. Others would show them as text, or fail. */
const themedKinds = new Set(["uml", "mindmap", "wbs", "salt"])

function complete(text: string) {
  const trimmed = text.trim()
  const given = /^@start([a-z]+)/i.exec(trimmed)?.[1]
  const kind = given ?? "uml"
  const whole = given ? trimmed : `@startuml\n${trimmed}`
  const source = /@end[a-z]+/i.test(whole) ? whole : `${whole}\n@end${kind}`
  return {source, kind: kind.toLowerCase(), hasTheme: /^!theme\s/m.test(source)}
}

/** A whole source in the editor's colours, unless it has a theme of its own. */
export function normalizePlantumlSource(text: string, isDark: boolean, palette: DiagramPalette): string {
  const {source, kind, hasTheme} = complete(text)
  if (hasTheme || !themedKinds.has(kind)) return source
  const skin = buildPlantumlSkinparams(palette, classDefinition.test(source), isDark)
  return withoutColors(source).replace(opening, line => [line, ...skin].join("\n"))
}

/** What colours parts of a diagram for a light page: things included, styles, marks in texts, and time lines always. */
const colored = /^\s*(?:!include|<style>|salt$|(?:robust|concise|clock|binary|analog)\s)|<(?:color|back)\b/im

/** Whether a diagram has colours that parameters don't change. */
function hasOwnColors(text: string): boolean {
  const {source, kind, hasTheme} = complete(text)
  if (hasTheme || kind !== "uml" || colored.test(source)) return true
  // "#" also marks protected members of classes.
  return [...withoutColors(source).matchAll(/#(\w+)(?![\w(])/g)].some(([number, name]) =>
    [name!, number].some(color => CSS.supports("color", color)),
  )
}

/** The service draws these as bitmaps only, and would send one that calls itself a vector picture. */
const formatOf = (text: string) => (/^@startditaa/i.test(text) ? "png" : "svg")

/** Resolves when the picture has come, after a second try if need be. */
async function load(image: HTMLImageElement, address: string, signal: AbortSignal) {
  try {
    for (let retried = false; ; retried = true) {
      const answered = new AbortController()
      const options = {signal: answered.signal}
      const loaded = await new Promise<boolean>((resolve, reject) => {
        image.addEventListener("load", () => resolve(true), options)
        image.addEventListener("error", () => resolve(false), options)
        signal.addEventListener("abort", () => reject(signal.reason), options)
        image.src = address
      }).finally(() => answered.abort())
      if (loaded) return
      if (retried) throw new Error("unreachable")
    }
  } catch (error) {
    image.removeAttribute("src")
    throw error
  }
}

/** Shows the picture that a rendering service makes of a source. */
export const renderPlantuml: DiagramRenderer = async (target, source, {plantumlServer, locale, signal}) => {
  const texts = editorTexts(locale).diagrams
  const status = showWaiting(target, texts.plantumlLoading)

  const isDark = isDarkDiagramHost(target)
  const isOnPaper = isDark && hasOwnColors(source)
  const palette = isOnPaper ? PAPER_PALETTE : readDiagramPalette(target)
  const text = normalizePlantumlSource(source, isDark && !isOnPaper, palette)
  const server = plantumlServer.replace(/\/+$/, "")
  const image = new Image()
  image.alt = "PlantUML"
  if (isOnPaper) image.style.background = PAPER_PALETTE.background
  target.append(image)
  const timeout = AbortSignal.timeout(timeLimit)
  try {
    const address = `${server}/${formatOf(text)}/${plantumlCodec.encode(text)}`
    await load(image, address, AbortSignal.any([signal, timeout]))
  } catch {
    const message = timeout.aborted ? texts.plantumlTimeout : texts.plantumlUnreachable
    throw new Error(message.replace("{server}", server))
  }
  status.remove()
}
