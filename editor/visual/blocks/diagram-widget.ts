import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {mathFencesToDollars} from "../../syntax"
import {renderMath} from "../diagrams/math"
import {fitMathPreview} from "../diagrams/math-fitting"
import {BlockWidget} from "../live-blocks/block-widget"
import type {ViewerOverlay} from "../viewers/overlay"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

/** How long the preview below a source waits for the next key, in milliseconds. */
const previewPause = 200

/** A drawn formula. */
export class DiagramWidget extends BlockWidget implements RenderedWidget {
  readonly isReadOnly = this.editor.isReadOnly()
  private readonly locale = this.editor.preferences.locale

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
    const fields = ["code", "language", "sourceLength", "isPreview", "isReadOnly", "locale"] as const
    return fields.every(field => other[field] === this[field])
  }

  protected bringToLife(view: EditorView) {
    return new DiagramBlock(view, this)
  }
}

/** The drawing stays as it is while its source opens above it, and closes again. */
class DiagramBlock extends RenderedBlock<DiagramWidget> {
  private drawn?: string
  private timer?: ReturnType<typeof setTimeout>
  private release?: () => void
  private viewer?: ViewerOverlay

  constructor(view: EditorView, widget: DiagramWidget) {
    super(view, widget)
    this.dom.classList.add("qz-diagram-widget")
    this.draw()
  }

  protected get tools() {
    const {blockTools: texts} = this.texts
    const {isPreview, isReadOnly} = this.widget
    const copied = {done: texts.copied}
    return [
      {
        action: "diagram-source",
        icon: icons.code,
        title: isPreview ? texts.hideSource : texts.showSource,
        isOn: isPreview,
        run: () => (this.widget.isPreview ? this.hideSource() : this.showSource()),
      },
      {
        action: "diagram-preview",
        icon: icons.view,
        title: texts.enlarge,
        run: () => this.enlarge(),
      },
      {
        action: "diagram-copy-code",
        icon: icons.copy,
        title: texts.copyText,
        copy: () => navigator.clipboard.writeText(this.widget.code),
        ...copied,
      },
      {
        action: "diagram-copy-block",
        icon: icons.copyBlock,
        title: texts.copyBlock,
        copy: () => navigator.clipboard.writeText(this.source),
        ...copied,
      },
      ...(isReadOnly
        ? []
        : [{action: "diagram-delete", icon: icons.remove, title: texts.remove, run: () => this.remove()}]),
    ]
  }

  private get source() {
    const {from, to} = this.range
    return mathFencesToDollars(this.view.state, from, to)
  }

  /** Shows the drawing over the whole window. */
  private async enlarge() {
    const display = this.body.querySelector<HTMLElement>(":scope > .katex-display")
    if (!display) return
    const {openMathViewer} = await import("../viewers")
    this.viewer?.close()
    this.viewer = openMathViewer(display, {
      locale: this.widget.editor.preferences.locale,
      onClose: () => this.block.focus({preventScroll: true}),
    })
  }

  private draw() {
    const {code, measurementKey} = this.widget
    this.release?.()
    renderMath(this.body, code)
    this.release = fitMathPreview(this.body)
    this.drawn = measurementKey
  }

  override update(widget: DiagramWidget) {
    const isTyped = this.widget.isPreview && widget.isPreview
    super.update(widget)
    clearTimeout(this.timer)
    if (widget.measurementKey === this.drawn) return true
    if (isTyped) this.timer = setTimeout(() => this.draw(), previewPause)
    else this.draw()
    return true
  }

  override destroy() {
    clearTimeout(this.timer)
    this.release?.()
    this.viewer?.close()
  }
}
