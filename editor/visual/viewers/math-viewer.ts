/*
 * Opens a copy of a typeset formula in an overlay, where buttons, keys and dragging zoom and move
 * it. The copy is measured first, and without a measure no overlay opens. The canvas keeps the
 * user's factor apart from the zoom that is applied: fitting multiplies the factor by what the
 * space allows, so a resize changes the zoom but not the user's choice.
 */
import {editorTexts} from "../../texts"
import {measureMathDisplay} from "../diagrams/math-fitting"
import {openViewerOverlay, type ViewerOverlay} from "./overlay"

const smallestFactor = 0.25
const largestFactor = 16
/** A small formula isn't blown up to the whole window. */
const largestFit = 2
/**
 * Taken off the viewport's width and height once, not for each side.
 */
const margin = 16

/** The formula in a viewport, as large as fits, and as large as the user makes it. */
class FormulaCanvas {
  readonly viewport = document.createElement("div")
  /**
   * The zoom now set on the formula, which the next fit needs to work out the width without it.
   */
  private zoom = 1
  private factor = 1
  private readonly observer = new ResizeObserver(() => this.fit())

  constructor(
    private readonly formula: HTMLElement,
    private readonly naturalWidth: () => number,
    measured: readonly HTMLElement[],
    label: string,
  ) {
    const {viewport} = this
    viewport.className = "qz-math-viewer-viewport"
    viewport.tabIndex = 0
    viewport.setAttribute("aria-label", label)
    viewport.append(formula)
    viewport.addEventListener("pointerdown", event => this.startPan(event))
    for (const element of [viewport, ...measured]) this.observer.observe(element)
  }

  /**
   * Runs at mounting, after each change of the factor and when an observed element changes its
   * size. The measured width is divided by the zoom in force, and two pixels are added to spare.
   * In a viewport of 816 by 416, a formula of 200 by 50 could grow by 4 or 8, so the limit of 2
   * holds; a factor of 1.25 then makes it 2.5.
   */
  fit() {
    const {viewport, formula} = this
    const {clientWidth, clientHeight} = viewport
    // Without a size there is nothing to fit to; the observer calls again once the viewport has
    // one.
    if (!clientWidth || !clientHeight) return
    formula.style.inlineSize = `${Math.ceil(this.naturalWidth() / this.zoom) + 2}px`
    const fitting = Math.min(
      largestFit,
      Math.max(1, clientWidth - margin) / formula.offsetWidth,
      Math.max(1, clientHeight - margin) / formula.offsetHeight,
    )
    this.zoom = fitting * this.factor
    formula.style.zoom = String(this.zoom)
  }

  /** Changes the size by a factor, or back to the one that fits. */
  scale(factor: number | undefined) {
    // The limits hold for the factor, not the zoom: with a fit of 2, the zoom ends at 32. No
    // factor means back to 1.
    this.factor = factor ? Math.min(largestFactor, Math.max(smallestFactor, this.factor * factor)) : 1
    this.fit()
    const {viewport} = this
    // Centres the view: content 1000 wide in a viewport of 600 is scrolled to 200.
    viewport.scrollLeft = (viewport.scrollWidth - viewport.clientWidth) / 2
    viewport.scrollTop = (viewport.scrollHeight - viewport.clientHeight) / 2
  }

  private startPan(press: PointerEvent) {
    if (press.button !== 0 || !press.isPrimary) return
    press.preventDefault()
    const {viewport} = this
    viewport.focus({preventScroll: true})
    // Captured, the pointer goes on sending its moves here when it leaves the viewport.
    viewport.setPointerCapture(press.pointerId)
    const end = new AbortController()
    const options = {signal: end.signal}
    let {clientX: x, clientY: y} = press
    const pan = (move: PointerEvent) => {
      if (move.pointerId !== press.pointerId) return
      // A move without the main button pressed means that the release was missed, so the drag
      // ends.
      if (!(move.buttons & 1)) return end.abort()
      // The difference is old minus new: 10 pixels to the right scroll by -10, and the formula
      // follows the pointer.
      viewport.scrollBy(x - move.clientX, y - move.clientY)
      ;({clientX: x, clientY: y} = move)
    }
    viewport.addEventListener("pointermove", pan, options)
    for (const type of ["pointerup", "pointercancel"] as const)
      viewport.addEventListener(type, () => end.abort(), options)
  }

  destroy() {
    this.observer.disconnect()
  }
}

/**
 * 0.8 and 1.25 undo each other, so a step in and a step out lead back to the same size, within the
 * limits.
 */
const steps = {zoomOut: ["−", 0.8], zoomIn: ["+", 1.25], fitToWindow: ["↺", undefined]} as const

const keys: Readonly<Record<string, keyof typeof steps>> = {
  "+": "zoomIn",
  "=": "zoomIn",
  "-": "zoomOut",
  "0": "fitToWindow",
}

/** A copy of a typeset display formula, in the colours that it has on its page. */
function copyFormula(display: HTMLElement) {
  // Read from the original, since the copy has no place in the page yet to inherit styles from.
  const style = getComputedStyle(display)
  const formula = document.createElement("div")
  formula.className = "qz-math-viewer-formula"
  formula.style.color = style.color
  formula.style.fontSize = style.fontSize
  formula.style.background = style.getPropertyValue("--qz-bg").trim() || "#fff"
  const copy = display.cloneNode(true) as HTMLElement
  copy.style.counterReset = style.counterReset
  formula.append(copy)
  return {formula, copy}
}

/** Shows a typeset display formula enlarged. Answers nothing when there is nothing typeset in the element. */
export function openMathViewer(
  display: HTMLElement,
  {locale, onClose}: {locale?: string; onClose?(): void} = {},
): ViewerOverlay | undefined {
  const texts = editorTexts(locale).viewer
  const {formula, copy} = copyFormula(display)
  const measure = measureMathDisplay(copy)
  if (!measure) return
  return openViewerOverlay({
    label: texts.formula,
    caption: texts.formulaCaption,
    locale,
    onClose,
    mount(stage) {
      const canvas = new FormulaCanvas(formula, measure.width, measure.elements, texts.formulaPreview)
      const toolbar = document.createElement("div")
      toolbar.className = "qz-math-viewer-toolbar"
      toolbar.setAttribute("role", "toolbar")
      toolbar.setAttribute("aria-label", texts.formulaZoom)
      for (const name of Object.keys(steps) as (keyof typeof steps)[]) {
        const [sign, factor] = steps[name]
        const button = document.createElement("button")
        button.type = "button"
        button.textContent = sign
        button.title = texts[name]
        button.setAttribute("aria-label", texts[name])
        button.addEventListener("click", () => canvas.scale(factor))
        toolbar.append(button)
      }
      stage.append(canvas.viewport, toolbar)
      // The stage is in the page already, so sizes can be read at once.
      canvas.fit()
      return {
        keydown(event) {
          const step = keys[event.key]
          if (!step || event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
          canvas.scale(steps[step][1])
          event.preventDefault()
        },
        destroy: () => canvas.destroy(),
      }
    },
  })
}
