import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {showRenderedText} from "../../references"
import {BlockWidget} from "../live-blocks/block-widget"
import type {BlockKind} from "./pass"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

/** Comments and lone closing tags, which would not show, and line breaks, which only make room. */
const showsNothing = /^(?:\s|<!--[\s\S]*?-->|<\/\w+\s*>|<br\s*\/?>)*$/i

/** Blocks of HTML: as they are rendered, and as source for who asks for it. */
export const htmlBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "html_block" || !editor.syntaxOptions.html.enabled) return false
  const source = state.sliceDoc(from, to)
  if (!showsNothing.test(source) && !pass.showsSource(block))
    list.replace({from, to, widget: new HtmlWidget(editor, source)}, true)
  return true
}

class HtmlWidget extends BlockWidget implements RenderedWidget {
  readonly isPreview = false
  readonly isReadOnly = this.editor.isReadOnly()
  /** The renderer is another one after the syntax options have changed. */
  readonly parser = this.editor.parser
  protected readonly guessedHeight = 90

  constructor(
    editor: EditorContext,
    readonly source: string,
  ) {
    super(editor)
  }

  get sourceLength() {
    return this.source.length
  }

  get measurementKey() {
    return `html:${this.source}`
  }

  override eq({source, parser, isReadOnly}: HtmlWidget) {
    return source === this.source && parser === this.parser && isReadOnly === this.isReadOnly
  }

  protected bringToLife(view: EditorView) {
    return new HtmlBlock(view, this)
  }
}

class HtmlBlock extends RenderedBlock<HtmlWidget> {
  private readonly stopLoading: () => void

  constructor(view: EditorView, widget: HtmlWidget) {
    super(view, widget)
    this.dom.classList.add("qz-html-widget")
    this.stopLoading = showRenderedText(widget.editor, this.body, widget.parser.html(widget.source))
  }

  protected get tools() {
    const {blockTools: texts} = this.texts
    return [
      {action: "html-source", icon: icons.code, title: texts.showSource, run: () => this.showSource()},
      {
        action: "html-copy",
        icon: icons.copy,
        title: texts.copyText,
        done: texts.copied,
        copy: () => navigator.clipboard.writeText(this.widget.source),
      },
    ]
  }

  override update(widget: HtmlWidget) {
    return (
      widget.source === this.widget.source && widget.parser === this.widget.parser && super.update(widget)
    )
  }

  destroy() {
    this.stopLoading()
  }
}
