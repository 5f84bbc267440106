/*
 * Shows a formula or diagram as a block with tools and keeps that block while its source changes.
 * A `Drawing` gets the language, the code and the number of equations above, and hands back its
 * change to the page through `onDrawn`, which passes it to `blockKeeper`. New widgets arrive in
 * `update`, which either takes them over, at once or after a pause in typing, or refuses them.
 * Viewers and picture export are loaded when they are first used.
 */
import type {EditorView} from "@codemirror/view"
import {isMathLanguage} from "../../markdown"
import {mathFencesToDollars} from "../../syntax"
import {Drawing} from "../diagrams/drawing"
import {blockKeeper} from "../live-blocks/keeper"
import {focusQuietly} from "../navigation/caret"
import type {ViewerOverlay} from "../viewers/overlay"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

export interface Diagram extends RenderedWidget {
  readonly language: string
  readonly code: string
  /**
   * Numbering goes on from here: with 2 above, the first number in this formula is 3. It can
   * change while the code stays the same.
   */
  readonly equationsAbove: number
  readonly isSelected: boolean
}

/** How long the preview below a source waits for the next key, in milliseconds. */
const previewPause = 200

const isFormula = ({language}: Diagram) => isMathLanguage(language)

/**
 * A drawing with its tools. It stays while its source opens above it and closes again, and until the next drawing is
 * complete.
 */
export class DiagramBlock extends RenderedBlock<Diagram> {
  private readonly drawing: Drawing
  private timer?: ReturnType<typeof setTimeout>
  private viewer?: ViewerOverlay

  constructor(view: EditorView, widget: Diagram) {
    super(view, widget)
    this.dom.classList.add("qz-diagram-widget")
    this.markSelected()
    this.nameBlock()
    // Until it is drawn it is as high as expected.
    if (!isFormula(widget)) this.dom.style.minHeight = `${widget.estimatedHeight}px`
    // Needs the body that the base class has set up, and has to exist before `draw` is called.
    this.drawing = new Drawing(widget.editor, this.body, change => this.onDrawn(change))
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
        // Reads the widget at the time of the click, as `update` may have replaced the one that
        // the button was made for.
        run: () => (this.widget.isPreview ? this.hideSource() : this.showSource()),
      },
      {
        action: "diagram-preview",
        icon: icons.view,
        title: texts.enlarge,
        run: () => this.enlarge(),
      },
      ...(isFormula(this.widget)
        ? []
        : [
            {
              action: "diagram-copy-image",
              icon: icons.copyImage,
              title: texts.copyImage,
              copy: () => this.copyImage(),
              ...copied,
            },
          ]),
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

  private async copyImage() {
    const {copyRenderedImage} = await import("../pictures/rendered-image")
    await copyRenderedImage(this.drawing.body, this.widget.editor.preferences.locale)
  }

  private markSelected() {
    const {isSelected} = this.widget
    this.block.classList.toggle("qz-diagram-selected", isSelected)
    if (isSelected) this.showTools()
  }

  private nameBlock() {
    const {blockTools, viewer} = this.texts
    const {language, code} = this.widget
    this.block.ariaLabel = isFormula(this.widget)
      ? `${viewer.formulaCaption}: ${code}`
      : blockTools.diagram.replace("{language}", language)
  }

  private get source() {
    const {from, to} = this.range
    return mathFencesToDollars(this.view.state, from, to)
  }

  /** Shows the drawing over the whole window. */
  private async enlarge() {
    const {openLightbox, openMathViewer} = await import("../viewers")
    const {renderedImageSource} = await import("../pictures/rendered-image")
    const {editor, language} = this.widget
    const options = {locale: editor.preferences.locale, onClose: () => focusQuietly(this.block)}
    // Closed after the modules have loaded and right before another is opened, so that two calls
    // do not leave two viewers open.
    this.viewer?.close()
    // A displayed formula is a direct child of the drawing's body. Anything else is shown as a
    // picture, and if none can be made, nothing opens.
    const formula = this.drawing.body.querySelector<HTMLElement>(":scope > .katex-display")
    const picture = formula ? undefined : renderedImageSource(this.drawing.body)
    if (formula) this.viewer = openMathViewer(formula, options)
    else if (picture) this.viewer = openLightbox({src: picture, caption: language, ...options})
  }

  private draw() {
    const {language, code, equationsAbove} = this.widget
    this.drawing.show(language, code, equationsAbove)
  }

  private onDrawn(change: () => void) {
    const {dom, view} = this
    // The reserved height goes in the same step as the new drawing comes, so the block does not
    // collapse in between.
    view.plugin(blockKeeper)?.change(dom, () => {
      change()
      dom.style.removeProperty("min-height")
    })
  }

  override update(widget: Diagram) {
    // Compared before the new widget is taken over. A source that is open before and after counts
    // as being typed in, so the block stays although its key differs.
    const isTyped = this.widget.isPreview && widget.isPreview
    // Another block's drawing would be of no use.
    if (!isTyped && widget.measurementKey !== this.widget.measurementKey) return false
    super.update(widget)
    this.markSelected()
    this.nameBlock()
    // Each update starts the wait again: keys at 0 and 150 ms lead to one drawing, at 350 ms. When
    // the source closes, the waiting one is dropped and drawn at once.
    clearTimeout(this.timer)
    if (isTyped) this.timer = setTimeout(() => this.draw(), previewPause)
    else this.draw()
    return true
  }

  /** Formulas are typeset faster than found. */
  rest() {
    if (!this.drawing.isComplete || isFormula(this.widget)) return
    this.closeLater(this.viewer?.close)
    // The number grows with the size of the drawing: 40 elements give 40,000. Unfinished drawings
    // and formulas give undefined.
    return this.drawing.body.querySelectorAll("*").length * 1000
  }

  override destroy() {
    // A drawing still waiting for its pause would otherwise start after the block is gone.
    clearTimeout(this.timer)
    this.drawing.destroy()
    this.closeLater(this.viewer?.close)
  }
}
