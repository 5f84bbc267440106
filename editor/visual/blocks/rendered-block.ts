import type {EditorView} from "@codemirror/view"
import {setSourceRange, type TextRange} from "../../syntax"
import {type EditorTexts, editorTexts} from "../../texts"
import type {BlockWidget} from "../live-blocks/block-widget"
import type {Entry, LiveBlock} from "../live-blocks/live-block"
import {focusQuietly} from "../navigation/caret"
import {focusWidget} from "../navigation/focus-widget"
import {bindBlockWidgetKeys} from "../navigation/widget-keys"
import {type CopyTool, createToolBar, type Tool} from "./tool-bar"

export interface RenderedWidget extends BlockWidget {
  readonly sourceLength: number
  /** Whether it stands below its source, and not in place of it. */
  readonly isPreview: boolean
  readonly isReadOnly: boolean
}

const interactive = "a, button, input, select, textarea, details > summary, video, audio, [role='button']"

/** A block that shows what its source means, with tools above it. It takes the focus as a whole. */
export abstract class RenderedBlock<Widget extends RenderedWidget> implements LiveBlock<Widget> {
  readonly dom = document.createElement("div")
  /** What takes the focus. */
  protected readonly block = document.createElement("div")
  protected body: HTMLElement = document.createElement("div")
  private toolBar: HTMLElement = document.createElement("div")
  private toolsShown = ""

  constructor(
    protected readonly view: EditorView,
    protected widget: Widget,
  ) {
    const {dom, block, body} = this
    dom.className = "qz-block-widget"
    block.className = "qz-rendered-block"
    block.tabIndex = -1
    block.role = "group"
    body.className = "qz-rendered-body"
    block.append(this.toolBar, body)
    dom.append(block)
    bindBlockWidgetKeys(
      widget.editor,
      view,
      block,
      () => this.range,
      () => this.showSource(),
    )
    block.addEventListener("pointerdown", event => this.onPress(event))
    for (const approach of ["pointerenter", "focusin"])
      block.addEventListener(approach, () => this.showTools())
    block.addEventListener("focusin", () => this.keepToolsOnPage())
    block.addEventListener("dblclick", event => this.isOnBody(event) && this.showSource())
    block.addEventListener("keydown", event => event.key === "Escape" && this.leaveTools(event))
    // A link of the document would take the window along.
    block.addEventListener("click", event => {
      if ((event.target as Element).closest("a")) event.preventDefault()
    })
    this.showState()
  }

  protected get texts(): EditorTexts {
    return editorTexts(this.widget.editor.preferences.locale)
  }

  /** What stands in the block and answers to clicks itself, its tools included, gets them. */
  private isOnBody = ({target}: Event) =>
    !this.toolBar.contains(target as Node) && !(target as Element).closest(interactive)

  private onPress(event: PointerEvent) {
    if (!this.isOnBody(event)) return
    event.preventDefault()
    event.stopPropagation()
    focusQuietly(this.block)
  }

  private leaveTools(event: KeyboardEvent) {
    if (!this.toolBar.contains(event.target as Element)) return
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

  /** The block gets the focus instead of its source, which then closes. */
  protected hideSource() {
    this.view.dispatch({effects: setSourceRange.of(null)})
    focusQuietly(this.block)
  }

  protected remove() {
    const {from, to} = this.range
    this.widget.editor.replaceRange(from, to, "")
    this.view.focus()
  }

  protected get toolsLabel() {
    return this.texts.blockTools.label
  }

  protected abstract get tools(): (Tool | CopyTool)[]

  private showState() {
    const {isPreview} = this.widget
    this.block.dataset.renderEditing = String(isPreview)
    if (isPreview || this.toolsShown) this.showTools()
  }

  /** Makes the tools, unless they are there. Most blocks are only read, and never need any. */
  protected showTools() {
    const {isPreview, isReadOnly, editor} = this.widget
    const tools = JSON.stringify([isPreview, isReadOnly, editor.preferences.locale])
    if (tools === this.toolsShown) return
    this.toolsShown = tools
    const toolBar = createToolBar(this.toolsLabel, this.tools)
    this.toolBar.replaceWith(toolBar)
    this.toolBar = toolBar
  }

  /** Of a small block at the start of a line, the tools go on to the right. */
  private keepToolsOnPage() {
    const {toolBar, view} = this
    toolBar.style.removeProperty("right")
    const {left} = view.contentDOM.getBoundingClientRect()
    const start = left + Number.parseFloat(getComputedStyle(view.contentDOM).paddingLeft)
    const missing = start - toolBar.getBoundingClientRect().left
    if (toolBar.offsetWidth && missing > 0) toolBar.style.right = `${-missing}px`
  }

  /** Closes what was opened from a block that goes. That moves the focus, which the view can't hear of while it updates. */
  protected closeLater(close?: () => void) {
    if (close) queueMicrotask(close)
  }

  update(widget: Widget): boolean {
    this.widget = widget
    this.showState()
    return true
  }

  enter({fromBelow}: Entry) {
    return focusWidget(this.view, this.block, fromBelow)
  }

  abstract destroy(): void
}
