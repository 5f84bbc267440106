import {type DiagramLanguage, sanitizeDrawing} from "../../markdown"
import {editorTexts} from "../../texts"
import {diagramLanguage} from "./languages"
import {renderMath} from "./math"
import type {DiagramCleanup, DiagramRenderer, DiagramRenderOptions} from "./renderer"

/** Each kind's library loads with its first diagram. Formulas stand in most notes that have any of these. */
const renderers: Readonly<Record<DiagramLanguage, DiagramRenderer>> = {
  katex: renderMath,
  mermaid: async (...diagram) => (await import("./mermaid")).renderMermaid(...diagram),
  plantuml: async (...diagram) => (await import("./plantuml")).renderPlantuml(...diagram),
  graphviz: async (...diagram) => (await import("./graphviz")).renderGraphviz(...diagram),
  flowchart: async (...diagram) => (await import("./flowchart")).renderFlowchart(...diagram),
  mindmap: async (...diagram) => (await import("./mindmap")).renderMindmap(...diagram),
  echarts: async (...diagram) => (await import("./echarts")).renderEcharts(...diagram),
  abc: async (...diagram) => (await import("./abc")).renderAbc(...diagram),
}

type RenderState = "loading" | "ready" | "error"

function showError(target: HTMLElement, source: string, message: string) {
  const box = document.createElement("div")
  box.className = "qz-render-error"
  box.setAttribute("role", "status")
  box.textContent = message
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
      // The typesetter of formulas lets nothing of its source through, and scores are cleaned piece by piece.
      if (renderer !== "katex" && renderer !== "abc")
        for (const svg of target.querySelectorAll("svg")) sanitizeDrawing(svg)
      if (renderer !== "katex") {
        const {drawings, slash} = editorTexts(options.locale)
        nameDrawing(target, drawings[renderer] ?? slash.drawings[renderer])
      }
      setState("ready")
      return cleanup
    }
  } catch (error) {
    if (!signal.aborted) {
      showError(target, source, (error instanceof Error && error.message) || "Diagram rendering failed")
      setState("error")
    }
  }
  cleanup()
  return nothing
}
