import type {DiagramLanguage} from "../../markdown"
import {editorTexts} from "../../texts"
import {drawBesidePage} from "./beside-page"
import type {DrawnBeside} from "./frame"
import {diagramLanguage} from "./languages"
import {readLook} from "./look"
import {renderMath} from "./math"
import type {DiagramCleanup, DiagramRenderer, DiagramRenderOptions} from "./renderer"
import {saidBy} from "./said-by"
import {takeOver} from "./take-over"

/** Milliseconds in which a chart must be drawn to answer the pointer: the page then draws it once more, by itself. */
const quickly = 500

const drawBeside =
  (language: DrawnBeside): DiagramRenderer =>
  async (target, source, options) => {
    const {signal, locale, isStill} = options
    const request = {language, source, look: readLook(target), isStill}
    const {markup, duration} = await drawBesidePage(request, signal, locale)
    if (signal.aborted) return
    if (language === "echarts" && !isStill && duration < quickly)
      return (await import("./echarts")).renderLiveChart(target, source, options)
    await takeOver(markup, target, signal)
  }

/** What shows at once, and what comes from a server or answers the pointer, is drawn on the page. */
const renderers: Readonly<Record<DiagramLanguage, DiagramRenderer>> = {
  katex: renderMath,
  plantuml: async (...diagram) => (await import("./plantuml")).renderPlantuml(...diagram),
  mermaid: drawBeside("mermaid"),
  graphviz: drawBeside("graphviz"),
  flowchart: drawBeside("flowchart"),
  mindmap: drawBeside("mindmap"),
  echarts: drawBeside("echarts"),
  abc: drawBeside("abc"),
}

type RenderState = "loading" | "ready" | "error"

function showError(target: HTMLElement, source: string, message: string) {
  const box = document.createElement("div")
  box.className = "qz-render-error"
  box.setAttribute("role", "status")
  box.textContent = message
  // A mark below a line of the source stands at its letter where all letters have one width.
  if (/^[\s|-]*\^/m.test(message)) box.classList.add("qz-points-at-source")
  const text = document.createElement("pre")
  text.textContent = source
  target.replaceChildren(box, text)
}

/** For screen readers, which would read out each letter in it. */
function nameDrawing(target: HTMLElement, name?: string) {
  const drawing = target.querySelector("svg")
  drawing?.setAttribute("role", "img")
  if (name) drawing?.setAttribute("aria-label", name)
}

/**
 * Draws a diagram or display formula into an element, in place of what it holds. A drawing that fails tells why, above
 * its source; one that is aborted is left as it is.
 * @param language of the fence
 * @returns what releases the drawing once it is no longer shown
 */
export async function renderDiagram(
  target: HTMLElement,
  language: string,
  source: string,
  options: DiagramRenderOptions,
): Promise<DiagramCleanup> {
  const setState = (state: RenderState) => target.setAttribute("data-qz-render-state", state)
  const {signal} = options
  const nothing = () => undefined
  let cleanup: DiagramCleanup = nothing
  if (signal.aborted) return cleanup
  setState("loading")
  target.replaceChildren()
  try {
    const renderer = diagramLanguage(language)
    if (!renderer) throw new Error("Unsupported diagram language")
    const release = await renderers[renderer](target, source, options)
    if (typeof release === "function") cleanup = release as DiagramCleanup
    if (!signal.aborted) {
      if (renderer !== "katex") {
        const {drawings, slash} = editorTexts(options.locale)
        nameDrawing(target, drawings[renderer] ?? slash.drawings[renderer])
      }
      setState("ready")
      return cleanup
    }
  } catch (error) {
    if (!signal.aborted) {
      showError(target, source, saidBy(error) || editorTexts(options.locale).diagrams.failed)
      setState("error")
    }
  }
  cleanup()
  return nothing
}
