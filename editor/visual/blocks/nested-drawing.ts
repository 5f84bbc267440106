/*
 * Draws formulas and diagrams that stand in quotes and list items. The block kind picks the place,
 * in the lines of the source or below them, and the widget carries language, code and the number
 * of equations above. The live block owns one drawing and a timer: update stores the new widget
 * first and then draws, at once or after a pause, so a late drawing still shows the latest code. A
 * click on the drawing selects in the source.
 */
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {isMathLanguage} from "../../markdown"
import {codeContextAt} from "../../syntax"
import {Drawing} from "../diagrams/drawing"
import {isLanguageDrawn} from "../diagrams/languages"
import {BlockWidget} from "../live-blocks/block-widget"
import {blockKeeper} from "../live-blocks/keeper"
import type {LiveBlock} from "../live-blocks/live-block"
import {claim, selectFromWidget} from "../widgets/pointer"
import type {BlockKind} from "./pass"
import {holdsSelection} from "./selection-tests"

/** How long the drawing below a source waits for the next key, in milliseconds. */
const previewPause = 200

/** A drawing without tools or a focus of its own: a click leads to its source. */
class NestedDrawing implements LiveBlock<NestedDrawingWidget> {
  readonly dom = document.createElement("div")
  private readonly drawing: Drawing
  private timer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly view: EditorView,
    private widget: NestedDrawingWidget,
  ) {
    const {dom} = this
    dom.className = "qz-nested-drawing"
    const body = document.createElement("div")
    body.className = "qz-rendered-body"
    dom.append(body)
    dom.addEventListener("mousedown", event => this.onPress(event))
    // The keeper is told of changes in the drawing, if the view has that plugin.
    this.drawing = new Drawing(widget.editor, body, change => view.plugin(blockKeeper)?.change(dom, change))
    this.draw()
  }

  private draw() {
    const {language, code, equationsAbove} = this.widget
    this.drawing.show(language, code, equationsAbove)
  }

  private onPress(event: MouseEvent) {
    if (event.button !== 0 || this.widget.editor.isReadOnly()) return
    claim(event)
    const {state} = this.view
    const at = this.view.posAtDOM(this.dom)
    // Leads to the end of the code, or to the drawing's own position where no code is found around
    // it.
    selectFromWidget(this.view, codeContextAt(state, at)?.to ?? at)
  }

  update(widget: NestedDrawingWidget) {
    // While the source is typed in, the preview takes any new code and keeps its elements. In
    // place of the source, other code has another key and gets a new block.
    const isTyped = this.widget.isPreview && widget.isPreview
    if (!isTyped && widget.measurementKey !== this.widget.measurementKey) return false
    this.widget = widget
    // Each key starts the wait anew, so quick typing leads to one drawing 200 milliseconds after
    // the last key. Formulas don't wait.
    clearTimeout(this.timer)
    if (isTyped && !isMathLanguage(widget.language)) this.timer = setTimeout(() => this.draw(), previewPause)
    else this.draw()
    return true
  }

  enter() {
    return false
  }

  destroy() {
    // A timer left running would draw into a drawing that is already destroyed.
    clearTimeout(this.timer)
    this.drawing.destroy()
  }
}

class NestedDrawingWidget extends BlockWidget {
  constructor(
    editor: EditorContext,
    readonly language: string,
    readonly code: string,
    readonly equationsAbove: number,
    /** Whether it stands below its source, and not in place of it. */
    readonly isPreview: boolean,
  ) {
    super(editor)
  }

  get measurementKey() {
    // Leaves out the equations above. When one is added earlier in the text, eq notices, but
    // update still accepts the widget and draws the new numbers in the same elements.
    return `nested:${this.language}:${this.code}`
  }

  protected get guessedHeight() {
    return isMathLanguage(this.language) ? 48 : 200
  }

  override eq({isPreview, equationsAbove, measurementKey}: NestedDrawingWidget) {
    return (
      isPreview === this.isPreview &&
      equationsAbove === this.equationsAbove &&
      measurementKey === this.measurementKey
    )
  }

  protected bringToLife(view: EditorView) {
    return new NestedDrawing(view, this)
  }
}

/** Formulas and diagrams in quotes and list items stand there drawn, and below their source while the caret is in that. */
export const nestedDrawingBlock: BlockKind = (pass, block) => {
  const {type, from, to, content = "", language = "katex"} = block
  if (type !== "nested_math" && type !== "nested_fence") return false
  const isDrawn = type === "nested_math" || isLanguageDrawn(pass.editor.syntaxOptions, language)
  // Answers true although nothing is drawn, so that no later kind is asked about the block.
  if (!isDrawn || !content.trim()) return true
  const isEdited = pass.asks(holdsSelection, from, to) || pass.showsSource(block)
  // Adds to a running total of the pass, so it is called for edited formulas as well. With two
  // equations above and one in here, the total becomes 3 and the answer is 2.
  const equationsAbove = pass.countEquations(language, content)
  const widget = new NestedDrawingWidget(pass.editor, language, content, equationsAbove, isEdited)
  if (isEdited) pass.list.widget(to, widget, 1, {block: true})
  else pass.list.replaceLines({from, to, widget})
  return true
}
