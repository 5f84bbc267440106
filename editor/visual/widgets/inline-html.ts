import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {showRenderedText} from "../../references"
import {claim, selectFromWidget, widgetIgnoresEvent} from "./pointer"

const lineBreak = /^<br\s*\/?>$/i

/** The offset in "$formula$" that lies as far to the right as the pointer does over the rendered formula. */
export function inlineMathOffsetAtX(source: string, {left, width}: DOMRect, x: number) {
  const fraction = width ? Math.min(1, Math.max(0, (x - left) / width)) : 0.5
  return 1 + Math.round(fraction * (source.length - 2))
}

interface InlineHtmlOptions {
  /** The text is Markdown, which is rendered first. */
  markdown?: boolean
  /** The text is a formula between dollar signs. */
  math?: boolean
}

/** What goes on in elements whose HTML has pictures, and ends with them. */
const pictures = new WeakMap<HTMLElement, () => void>()

/** Rendered inline HTML, an emoji, a picture, a line break or a formula. */
export class InlineHtmlWidget extends WidgetType {
  private readonly generation: number
  private readonly markdown: boolean
  private readonly math: boolean

  constructor(
    private readonly editor: EditorContext,
    private readonly text: string,
    /** Length of the source that the widget stands for. */
    private readonly length: number,
    {markdown = false, math = false}: InlineHtmlOptions = {},
  ) {
    super()
    this.generation = editor.visualGeneration
    this.markdown = markdown
    this.math = math
  }

  private get isLineBreak() {
    return lineBreak.test(this.text)
  }

  override eq(other: InlineHtmlWidget) {
    return (
      other.text === this.text &&
      other.length === this.length &&
      other.markdown === this.markdown &&
      other.math === this.math &&
      other.generation === this.generation
    )
  }

  toDOM(view: EditorView) {
    const {editor, text} = this
    const element = document.createElement("span")
    element.className = this.math ? "qz-inline-widget qz-inline-math" : "qz-inline-widget"
    const html = this.markdown ? editor.parser.inline(text) : text
    if (html.includes("<img")) pictures.set(element, showRenderedText(editor, element, html))
    else element.innerHTML = html
    if (this.isLineBreak) {
      // Gives the caret a place on the new visual line.
      const place = document.createElement("span")
      place.setAttribute("aria-hidden", "true")
      place.textContent = "\u200b"
      element.append(place)
    }
    if (this.math)
      element.addEventListener("mousedown", event => {
        if (event.button !== 0 || editor.isReadOnly()) return
        claim(event)
        const offset = inlineMathOffsetAtX(text, element.getBoundingClientRect(), event.clientX)
        selectFromWidget(view, view.posAtDOM(element) + offset)
      })
    else
      element.addEventListener("dblclick", () => {
        const from = view.posAtDOM(element)
        // In a cell of a table the source shows where the caret is.
        if (view === editor.view) editor.revealSource(from, from + this.length)
        else selectFromWidget(view, from)
      })
    return element
  }

  override destroy(element: HTMLElement) {
    pictures.get(element)?.()
  }

  override get lineBreaks() {
    return this.isLineBreak ? 1 : 0
  }

  override coordsAt(element: HTMLElement, offset: number) {
    if (!this.isLineBreak) return null
    const rects = element.getClientRects()
    const rect = offset ? rects[rects.length - 1] : rects[0]
    if (!rect) return null
    const x = offset ? rect.right : rect.left
    return {left: x, right: x, top: rect.top, bottom: rect.bottom}
  }

  override ignoreEvent(event: Event) {
    return widgetIgnoresEvent(event)
  }
}
