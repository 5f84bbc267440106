import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {renderMath} from "../diagrams/math"
import {BlockWidget} from "../live-blocks/block-widget"
import {RenderedBlock} from "./rendered-block"

/** How long the preview below a source waits for the next key, in milliseconds. */
const previewPause = 200

/** A drawn formula. */
export class DiagramWidget extends BlockWidget {
  constructor(
    editor: EditorContext,
    /** Of the fence; "katex" for a "$$" block. */
    readonly language: string,
    readonly code: string,
    readonly sourceLength: number,
    readonly isPreview: boolean,
  ) {
    super(editor)
  }

  get measurementKey() {
    return `diagram:${this.language}:${this.code}`
  }

  protected get guessedHeight() {
    const rows = this.code.split("\\\\").length
    return 32 + 26 * rows
  }

  override eq(other: DiagramWidget) {
    return (
      other.code === this.code &&
      other.language === this.language &&
      other.sourceLength === this.sourceLength &&
      other.isPreview === this.isPreview
    )
  }

  protected bringToLife(view: EditorView) {
    return new DiagramBlock(view, this)
  }
}

/** The drawing stays as it is while its source opens above it, and closes again. */
class DiagramBlock extends RenderedBlock<DiagramWidget> {
  private drawn?: string
  private timer?: ReturnType<typeof setTimeout>

  constructor(view: EditorView, widget: DiagramWidget) {
    super(view, widget)
    this.dom.classList.add("qz-diagram-widget")
    this.draw()
  }

  private draw() {
    const {code, measurementKey} = this.widget
    renderMath(this.body, code)
    this.drawn = measurementKey
  }

  override update(widget: DiagramWidget) {
    super.update(widget)
    clearTimeout(this.timer)
    if (widget.measurementKey === this.drawn) return true
    if (widget.isPreview) this.timer = setTimeout(() => this.draw(), previewPause)
    else this.draw()
    return true
  }

  override destroy() {
    clearTimeout(this.timer)
  }
}
