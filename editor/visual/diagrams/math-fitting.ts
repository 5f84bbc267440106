/** A typeset display formula's parts that have a width of their own. */
interface MathDisplayMeasure {
  /** The natural width in pixels, with room for the equation's number on both sides. */
  width(): number
  elements: readonly HTMLElement[]
}

const childrenOf = (element: Element | null | undefined, selector: string) =>
  [...(element?.children ?? [])].filter(child => child.matches(selector)) as HTMLElement[]

/** How wide a display formula is, which takes its whole line. Answers nothing when nothing is typeset in it. */
export function measureMathDisplay(display: Element): MathDisplayMeasure | undefined {
  const layer = display.querySelector(":scope > .katex > .katex-html")
  const bases = childrenOf(layer, ".katex-base")
  const [tag] = childrenOf(layer, ".katex-tag")
  if (!bases.length) return
  return {
    width() {
      const boxes = bases.map(base => base.getBoundingClientRect())
      const left = Math.min(...boxes.map(box => box.left))
      const right = Math.max(...boxes.map(box => box.right))
      return right - left + 2 * (tag?.getBoundingClientRect().width ?? 0)
    },
    elements: tag ? [...bases, tag] : bases,
  }
}

const scaleProperty = "--qz-math-preview-scale"

/** Keeps a display formula as small as its line needs. Answers the function that stops it, if there is a formula. */
export function fitMathPreview(body: HTMLElement): (() => void) | undefined {
  const display = body.querySelector(":scope > .katex-display")
  const measure = display && measureMathDisplay(display)
  if (!measure) return
  let scale = 1
  const adjust = () => {
    const available = display.getBoundingClientRect().width
    if (available <= 1) return
    const fitting = Math.min(1, (available - 1) / (measure.width() / scale))
    if (Math.abs(fitting - scale) < 0.001) return
    scale = fitting
    if (scale < 1) body.style.setProperty(scaleProperty, String(scale))
    else body.style.removeProperty(scaleProperty)
  }
  const observer = new ResizeObserver(adjust)
  for (const element of [display, ...measure.elements]) observer.observe(element)
  adjust()
  return () => observer.disconnect()
}
