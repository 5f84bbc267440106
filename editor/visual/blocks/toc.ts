/*
 * Puts a list of links to the document's headings in place of a paragraph that holds only the
 * marker. The block kind turns the indexed headings into HTML once per build and hands it to a
 * widget, whose DOM block shows it and handles clicks. Building and clicking both go through the
 * same filter over the index, so the nth link belongs to the nth heading.
 */
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {headingSlug, isSyntaxEnabled, isTocMarker, renderTocHtml} from "../../markdown"
import type {IndexedBlock, MarkdownIndex} from "../../markdown/block-index/records"
import {BlockWidget} from "../live-blocks/block-widget"
import type {BlockKind} from "./pass"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

const headingsOf = (index: MarkdownIndex | undefined) => index?.blocks.filter(({level}) => level) ?? []

const entryOf = ({level, heading: text = ""}: IndexedBlock) => ({
  level: level!,
  text,
  href: `#${headingSlug(text)}`,
})

/** A paragraph that is only "[toc]": the document's headings, which lead to their places. */
export const tocBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {from, to} = block
  if (!pass.isParagraphWith("[", block) || !isTocMarker(state.sliceDoc(from, to))) return false
  // True without a replacement settles the block: it stays text, and no later kind gets to try it.
  if (!isSyntaxEnabled(editor.syntaxOptions, "extended", "toc") || pass.showsSource(block)) return true
  const entries = headingsOf(editor.visualDocument(state)).map(entryOf)
  list.replace({from, to, widget: new TocWidget(editor, renderTocHtml(entries), entries.length)}, true)
  return true
}

class TocWidget extends BlockWidget implements RenderedWidget {
  readonly sourceLength = "[toc]".length
  readonly isPreview = false
  readonly isReadOnly = this.editor.isReadOnly()

  constructor(
    editor: EditorContext,
    readonly html: string,
    private readonly rows: number,
  ) {
    super(editor)
  }

  get measurementKey() {
    return `toc:${this.html}`
  }

  /**
   * 28 for each entry, but at least 90: three entries would make 84 and get 90, four get 112.
   */
  protected get guessedHeight() {
    return Math.max(90, 28 * this.rows)
  }

  override eq({html, isReadOnly}: TocWidget) {
    return html === this.html && isReadOnly === this.isReadOnly
  }

  protected bringToLife(view: EditorView) {
    return new TocBlock(view, this)
  }
}

class TocBlock extends RenderedBlock<TocWidget> {
  constructor(view: EditorView, widget: TocWidget) {
    super(view, widget)
    this.dom.classList.add("qz-toc-widget")
    this.block.dataset.renderKind = "toc"
    this.block.setAttribute("aria-label", this.texts.blockTools.toc)
    this.body.innerHTML = widget.html
    this.body.addEventListener("click", event => this.onClick(event))
  }

  protected get tools() {
    const {blockTools: texts} = this.texts
    return [
      {action: "toc-source", icon: icons.code, title: texts.showSource, run: () => this.showSource()},
      ...(this.widget.isReadOnly
        ? []
        : [{action: "toc-delete", icon: icons.remove, title: texts.remove, run: () => this.remove()}]),
    ]
  }

  /** Entries stand in the order of the headings, of which several may read the same. */
  private onClick({target}: MouseEvent) {
    const links = [...this.body.querySelectorAll("a")]
    const link = (target as Element).closest("a")
    const {editor} = this.widget
    // The index is read anew at the click, since edits elsewhere can move headings while the HTML,
    // and so the widget, stays equal. A click beside the links gives null and does nothing.
    const heading = link && headingsOf(editor.visualDocument(this.view.state))[links.indexOf(link)]
    if (heading) editor.jumpToPosition(heading.from)
  }

  override update(widget: TocWidget) {
    // Compared before the call to super, while this.widget is still the old one. The click
    // listener sits on the body itself and survives the new content.
    if (widget.html !== this.widget.html) this.body.innerHTML = widget.html
    return super.update(widget)
  }

  destroy() {}
}
