import type {EditorView} from "@codemirror/view"
import type {DrawingStyle} from "../../context"
import {isMathLanguage} from "../../markdown"
import {editorTexts} from "../../texts"
import {fitMathPreview} from "./math-fitting"
import {renderDiagram} from "./render"
import {showWaiting} from "./waiting"

/** Milliseconds after which an empty place tells that it will have a drawing. */
const patience = 500

/** The last one whose turn it is to be drawn. */
let lastTurn: Promise<void> = Promise.resolve()

/** Diagrams are drawn one at a time, and when the page has nothing else to do: whoever types doesn't wait for them. */
const idleTurn = (signal: AbortSignal) =>
  (lastTurn = lastTurn.then(
    () =>
      new Promise(resolve =>
        signal.aborted ? resolve() : requestIdleCallback(() => resolve(), {timeout: 500}),
      ),
  ))

/** Resolves when a place is on the page. Until then nothing in it has a size. */
const whenShown = (place: Element, signal: AbortSignal) =>
  new Promise<void>(resolve => {
    const observer = new ResizeObserver(() => settle())
    const settle = () => {
      if (!signal.aborted && !place.checkVisibility()) return
      observer.disconnect()
      resolve()
    }
    observer.observe(place)
    signal.addEventListener("abort", settle)
    settle()
  })

const drawings = new WeakMap<Element, Drawing>()

/** Draws the diagrams of a view in the colours of its new theme. */
export function followTheme({dom}: EditorView) {
  for (const place of dom.querySelectorAll("[data-qz-drawing]")) drawings.get(place)?.followTheme()
}

/** A diagram or formula in the page. What it shows stays until the next drawing is complete. */
export class Drawing {
  language = ""
  private code = ""
  /** What is shown, or about to be. */
  private subject = ""
  private run?: AbortController
  private release?: () => void
  isComplete = false

  /**
   * @param body shows it, and is replaced by the body of each further drawing
   * @param onComplete gets to do the change by which a complete drawing takes the last one's place
   */
  constructor(
    private readonly editor: DrawingStyle,
    public body: HTMLElement,
    private readonly onComplete: (change: () => void) => void,
  ) {
    const place = body.parentElement!
    place.dataset.qzDrawing = ""
    drawings.set(place, this)
  }

  private get isFormula() {
    return isMathLanguage(this.language)
  }

  /** Draws a source, unless that is what shows. The numbers of its equations go on from those above it. */
  show(language: string, code: string, equationsAbove = 0) {
    this.language = language
    this.code = code
    this.body.parentElement!.style.setProperty("--qz-equations-above", String(equationsAbove))
    this.drawNew()
  }

  private drawNew() {
    const {language, code} = this
    const {theme, preferences} = this.editor
    // Formulas are text, in the page's own colours. What fails tells so in the user's language.
    const surroundings = this.isFormula ? [] : [theme, this.editor.getPlantumlServer(), preferences.locale]
    const subject = [language, code, ...surroundings].join("\n")
    if (subject === this.subject) return
    this.subject = subject
    void this.draw()
  }

  followTheme() {
    if (this.subject) this.drawNew()
  }

  /** The element for a drawing: until it is complete it stands below the last one, unseen, as wide as it will be. */
  private nextBody(): HTMLElement {
    if (this.isFormula && !this.isComplete) return this.body
    const body = document.createElement("div")
    body.className = "qz-rendered-body qz-unfinished"
    this.body.parentElement!.append(body)
    return body
  }

  private async draw() {
    this.run?.abort()
    const {signal} = (this.run = new AbortController())
    const body = this.nextBody()
    const release = await (this.isFormula ? this.drawFormula(body, signal) : this.drawShown(body, signal))
    if (signal.aborted) {
      release()
      if (body !== this.body) body.remove()
      return
    }
    this.release?.()
    this.release = release
    this.isComplete = true
    if (body !== this.body) this.onComplete(() => this.replaceBody(body))
  }

  private render(body: HTMLElement, signal: AbortSignal) {
    const {editor, language, code} = this
    return renderDiagram(body, language, code, {
      plantumlServer: editor.getPlantumlServer(),
      locale: editor.preferences.locale,
      signal,
    })
  }

  private async drawFormula(body: HTMLElement, signal: AbortSignal) {
    const drawn = this.render(body, signal)
    const stopFitting = fitMathPreview(body)
    const cleanup = await drawn
    return () => {
      stopFitting?.()
      cleanup()
    }
  }

  /** Nobody is told twice, or beside the last drawing. */
  private tellOfWaiting(body: HTMLElement) {
    const {diagrams} = editorTexts(this.editor.preferences.locale)
    if (!this.body.hasChildNodes() && !body.querySelector("[role=status]"))
      showWaiting(this.body, diagrams.drawing)
  }

  /** What was hidden while it was drawn has measured nothing, and is drawn again. */
  private async drawShown(body: HTMLElement, signal: AbortSignal) {
    const place = body.parentElement!
    const timer = setTimeout(() => this.tellOfWaiting(body), patience)
    try {
      for (;;) {
        await whenShown(place, signal)
        await idleTurn(signal)
        const cleanup = await this.render(body, signal)
        if (signal.aborted || place.checkVisibility()) return cleanup
        cleanup()
      }
    } finally {
      clearTimeout(timer)
    }
  }

  private replaceBody(body: HTMLElement) {
    body.classList.remove("qz-unfinished")
    this.body.remove()
    this.body = body
  }

  destroy() {
    this.run?.abort()
    this.release?.()
  }
}
