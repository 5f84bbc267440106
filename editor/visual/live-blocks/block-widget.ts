import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {copiesWidget, widgetIgnoresEvent} from "../widgets/pointer"
import {cachedWidgetHeight} from "./heights"
import {blockKeeper, letGo} from "./keeper"
import {type LiveBlock, liveBlocks} from "./live-block"

/**
 * What stands for a block or beside it. The widget only says what is to be seen, and is made anew at every edit; what
 * the user sees is a live block, which one widget hands over to the next.
 */
export abstract class BlockWidget extends WidgetType {
  /** Names the content, wherever it stands. The same content is expected to be as high as it was. */
  abstract readonly measurementKey: string
  /** The height of content that was never seen. */
  protected abstract readonly guessedHeight: number

  constructor(readonly editor: EditorContext) {
    super()
  }

  /** Makes the element of the widget and starts what runs in it. */
  protected abstract bringToLife(view: EditorView): LiveBlock

  /** Whether it shows a text already: then it stays where its source becomes that text. */
  shows(_source: string): boolean {
    return false
  }

  override get estimatedHeight() {
    return cachedWidgetHeight(this.editor, this.measurementKey) ?? this.guessedHeight
  }

  override toDOM(view: EditorView) {
    const keeper = view.plugin(blockKeeper)
    const block = keeper?.wake(this) ?? this.bringToLife(view)
    liveBlocks.set(block.dom, block)
    block.dom.dataset.qzLive = ""
    keeper?.watch(block.dom, this)
    return block.dom
  }

  override updateDOM(dom: HTMLElement, view: EditorView) {
    if (!liveBlocks.get(dom)?.update(this)) return false
    view.plugin(blockKeeper)?.watch(dom, this)
    return true
  }

  override destroy(dom: HTMLElement) {
    const block = liveBlocks.get(dom)
    if (block) letGo(block)
  }

  override ignoreEvent(event: Event) {
    return widgetIgnoresEvent(event) && !copiesWidget(event)
  }
}
