import type {EditorView} from "@codemirror/view"
import type {TextRange} from "../../syntax"
import type {BlockWidget} from "../live-blocks/block-widget"
import type {Entry, LiveBlock} from "../live-blocks/live-block"
import {focusQuietly} from "../navigation/caret"
import {scrollRectIntoView} from "../navigation/scroll-into-view"
import {bindBlockWidgetKeys} from "../navigation/widget-keys"

interface RenderedWidget extends BlockWidget {
  readonly sourceLength: number
  /** Whether it stands below its source, and not in place of it. */
  readonly isPreview: boolean
}

/** A block that shows what its source means. It takes the focus as a whole. */
export abstract class RenderedBlock<Widget extends RenderedWidget> implements LiveBlock<Widget> {
  readonly dom = document.createElement("div")
  /** What takes the focus. */
  protected readonly block = document.createElement("div")
  protected readonly body = document.createElement("div")

  constructor(
    protected readonly view: EditorView,
    protected widget: Widget,
  ) {
    const {dom, block, body} = this
    dom.className = "qz-block-widget"
    block.className = "qz-rendered-block"
    block.tabIndex = -1
    body.className = "qz-rendered-body"
    block.append(body)
    dom.append(block)
    this.update(widget)
    bindBlockWidgetKeys(widget.editor, view, block, () => this.range)
    body.addEventListener("pointerdown", event => this.onPress(event))
    dom.addEventListener("dblclick", () => this.showSource())
  }

  private onPress(event: PointerEvent) {
    event.preventDefault()
    event.stopPropagation()
    focusQuietly(this.block)
  }

  /** Where the source stands now. */
  protected get range(): TextRange {
    const {sourceLength, isPreview} = this.widget
    const position = this.view.posAtDOM(this.dom)
    const from = isPreview ? position - sourceLength : position
    return {from, to: from + sourceLength}
  }

  protected showSource() {
    const {from, to} = this.range
    this.widget.editor.revealSource(from, to)
  }

  update(widget: Widget): boolean {
    this.widget = widget
    this.block.dataset.renderEditing = String(widget.isPreview)
    return true
  }

  enter({fromBelow}: Entry) {
    const {block, view} = this
    focusQuietly(block)
    scrollRectIntoView(block, () => {
      const {left, top, bottom, height} = block.getBoundingClientRect()
      const shown = Math.min(height, view.defaultLineHeight)
      return new DOMRect(left, fromBelow ? bottom - shown : top, 0, shown)
    })
    return true
  }

  abstract destroy(): void
}
