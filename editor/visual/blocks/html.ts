/*
 * Turns a block of HTML into rendered elements that stand in place of its source. The block kind
 * gathers what the drawing depends on (source, fold state, alignment) and hands it to a widget,
 * whose live block renders it once and keeps the elements. Whether a block is folded is kept by
 * the editor and not by the elements: a toggle stores the new state under the block's start and
 * dispatches a refresh, and the fold is drawn when a widget with the other state reaches the live
 * block. A change of source, parser or alignment needs a new live block.
 */
import type {EditorView} from "@codemirror/view"
import {beginningOf} from "../../../packages/core"
import type {EditorContext} from "../../context"
import {htmlElementEnds, tagsWithoutText} from "../../markdown"
import {showRenderedText} from "../../references"
import {refreshVisualEffect} from "../../syntax"
import {alignmentAt} from "../decorations/aligned-blocks"
import {createPlaceholder} from "../folding"
import {BlockWidget} from "../live-blocks/block-widget"
import {holdInPlace} from "../live-blocks/scroll-anchor"
import type {BlockKind} from "./pass"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

/** Names a block where folds are remembered. */
const foldKey = (from: number) => `block:${from}`

/**
 * Blocks of HTML: as they are rendered, and as source for who asks for it. Where nothing would show, the text stays, and
 * its tags hide as other marks do.
 */
export const htmlBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "html_block" || !editor.syntaxOptions.html.enabled) return false
  const source = state.sliceDoc(from, to)
  // An editor without block folding counts as having nothing folded, and its blocks get no fold
  // tool either.
  const isFolded = editor.blockFolding?.isCollapsed(foldKey(from)) ?? false
  const alignment = alignmentAt(editor.visualDocument(state), from)
  if (!tagsWithoutText(source) && !pass.showsSource(block))
    list.replace({from, to, widget: new HtmlWidget(editor, source, isFolded, alignment)}, true)
  // The block counts as taken even where its text stays, since the answer tells the kind of the
  // block and not whether a widget was made.
  return true
}

class HtmlWidget extends BlockWidget implements RenderedWidget {
  readonly isPreview = false
  /**
   * Read once, when the widget is made. Asking the editor again in eq would compare the present
   * state with itself and miss a change.
   */
  readonly isReadOnly = this.editor.isReadOnly()
  /** The renderer is another one after the syntax options have changed. */
  readonly parser = this.editor.parser
  protected readonly guessedHeight = 90

  constructor(
    editor: EditorContext,
    readonly source: string,
    readonly isFolded: boolean,
    /** By the HTML around it. */
    readonly alignment: string | undefined,
  ) {
    super(editor)
  }

  get sourceLength() {
    return this.source.length
  }

  get measurementKey() {
    // Folded blocks share one key, whatever their source, because the placeholder is all that
    // shows of them.
    return this.isFolded ? "html:folded" : `html:${this.source}`
  }

  override eq({source, parser, isReadOnly, isFolded, alignment}: HtmlWidget) {
    const isSame = source === this.source && parser === this.parser && isReadOnly === this.isReadOnly
    return isSame && isFolded === this.isFolded && alignment === this.alignment
  }

  protected bringToLife(view: EditorView) {
    return new HtmlBlock(view, this)
  }
}

/** What goes on in the blocks below always shows: there is nothing to open. */
function openUnfinishedDetails(body: HTMLElement, source: string) {
  // Pairs the tags in the source with the rendered elements by their order: the third tag belongs
  // to the third element.
  const ends = htmlElementEnds(source)
  // The lookahead wants a space or a closing bracket after the name, so longer names that begin
  // the same way don't shift the count.
  const starts = [...source.matchAll(/<details(?=[\s>])/gi)]
  for (const [index, details] of [...body.querySelectorAll("details")].entries()) {
    // A tag that starts at offset 8 is looked up as 8. With an entry its element stays; without
    // one, the children move to a plain section that can't be closed.
    if (ends.has(starts[index]?.index ?? 0)) continue
    const section = document.createElement("div")
    section.append(...details.childNodes)
    details.replaceWith(section)
  }
}

class HtmlBlock extends RenderedBlock<HtmlWidget> {
  private readonly stopLoading: () => void
  private placeholder?: HTMLElement

  constructor(view: EditorView, widget: HtmlWidget) {
    super(view, widget)
    this.dom.classList.add("qz-html-widget")
    // Set as what is rendered elsewhere.
    this.body.classList.add("markdown-body")
    this.body.dataset.documentStyleApi = "1"
    this.body.style.textAlign = widget.alignment ?? ""
    this.stopLoading = showRenderedText(widget.editor, this.body, widget.parser.html(widget.source))
    openUnfinishedDetails(this.body, widget.source)
    // Has to follow the rendering, as the label of a folded block is taken from the rendered text.
    this.showFold()
  }

  private showFold() {
    const {isFolded, source, editor} = this.widget
    this.body.hidden = isFolded
    // Removing the former placeholder first lets this run again after each change of the fold
    // without leaving two.
    this.placeholder?.remove()
    if (!isFolded) return
    // A block that renders no text, such as a lone picture, is labelled by its source. Runs of
    // white space become one space before the label is cut, so line breaks don't use up its 96
    // characters.
    const label = beginningOf((this.body.textContent.trim() || source).replace(/\s+/g, " "), 96)
    this.placeholder = createPlaceholder(label, editor.preferences.locale, () => this.toggleFold())
    this.block.append(this.placeholder)
  }

  private toggleFold() {
    const {isFolded, editor} = this.widget
    // Looked up at the moment of the click, because the key holds a position: a block that starts
    // at 120 is remembered as block:120.
    const {from} = this.range
    editor.blockFolding?.setCollapsed(foldKey(from), !isFolded)
    this.view.dispatch({effects: [refreshVisualEffect.of(), holdInPlace(this.view, from)]})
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
      ...(this.widget.editor.blockFolding
        ? [{action: "html-fold", icon: icons.fold, title: texts.fold, run: () => this.toggleFold()}]
        : []),
    ]
  }

  override update(widget: HtmlWidget) {
    // The old values are taken before super.update puts the new widget in place; afterwards the
    // two fold states could no longer be told apart.
    const {source, parser, isFolded, alignment} = this.widget
    if (widget.source !== source || widget.parser !== parser || widget.alignment !== alignment) return false
    super.update(widget)
    if (widget.isFolded !== isFolded) this.showFold()
    return true
  }

  destroy() {
    this.stopLoading()
  }
}
