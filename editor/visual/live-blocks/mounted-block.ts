import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {focusWidget} from "../navigation/focus-widget"
import {bindBlockWidgetKeys} from "../navigation/widget-keys"
import {BlockWidget} from "./block-widget"
import type {Entry, LiveBlock} from "./live-block"

/** Something that runs in a document by itself, such as the view of a plugin or another file. */
export interface MountedContent {
  /** Content with another key is mounted anew, also for the same source. */
  key: string
  className: string
  /**
   * Fills the element and answers what empties it. `replace` writes another text in place of the source, or answers
   * false when that has changed.
   */
  mount(
    view: EditorView,
    element: HTMLElement,
    replace: (text: string) => boolean,
    signal: AbortSignal,
  ): (() => void) | undefined
}

/** Stands for a source with mounted content, which stays while the source does. */
export class MountedBlockWidget extends BlockWidget {
  protected readonly guessedHeight = 90

  constructor(
    editor: EditorContext,
    readonly source: string,
    readonly content: MountedContent,
  ) {
    super(editor)
  }

  get measurementKey() {
    return `reference:${this.source}`
  }

  override eq({source, content}: MountedBlockWidget) {
    return source === this.source && content.key === this.content.key
  }

  protected bringToLife(view: EditorView) {
    return new MountedBlock(view, this)
  }
}

class MountedBlock implements LiveBlock {
  readonly dom = document.createElement("span")
  private readonly block = document.createElement("div")
  private readonly stop = new AbortController()
  private readonly unmount: (() => void) | undefined

  constructor(
    private readonly view: EditorView,
    {editor, source, content}: MountedBlockWidget,
  ) {
    const {dom, block, stop} = this
    dom.className = `qz-plugin-widget ${content.className}`
    block.className = "qz-rendered-block"
    block.tabIndex = 0
    block.role = "group"
    dom.append(block)
    const range = () => {
      const from = view.posAtDOM(dom)
      return {from, to: Math.min(from + source.length, view.state.doc.length)}
    }
    bindBlockWidgetKeys(editor, view, block, range)
    try {
      const replace = (text: string) => {
        const {from, to} = range()
        return editor.replaceRange(from, to, text, source)
      }
      this.unmount = content.mount(view, block, replace, stop.signal)
    } catch (error) {
      stop.abort()
      throw error
    }
  }

  /** Other content needs an element of its own. */
  update() {
    return false
  }

  enter({fromBelow}: Entry) {
    return focusWidget(this.view, this.block, fromBelow)
  }

  destroy() {
    this.stop.abort()
    this.unmount?.()
  }
}
