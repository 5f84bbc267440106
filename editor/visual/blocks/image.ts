/*
 * Decides how a picture in the text is shown: in place of its source, below it while it is edited,
 * or not at all. The block kind renders the source through the cache and judges the resulting
 * HTML, so linked pictures go to the inline widget and the rest to a widget of their own. That
 * widget carries what the drawing needs and makes the live block when it comes into view.
 */
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {standsAlone} from "../../syntax"
import {hasLinkDestination} from "../decorations/inline/links"
import {renderCacheOf} from "../decorations/inline/render-cache"
import {BlockWidget} from "../live-blocks/block-widget"
import {InlineHtmlWidget} from "../widgets/inline-html"
import {isBesidePicture} from "../widgets/pointer"
import {ImageBlock, type Picture} from "./image-block"
import type {BlockKind} from "./pass"
import {overlapsSelection, type SelectionTest} from "./selection-tests"

/**
 * Both ends count: for a picture from 10 to 30, the second condition accepts a caret at 10 or at
 * 30. Selected text alone doesn't pass it.
 */
const holdsCaret: SelectionTest = (selection, from, to) =>
  !overlapsSelection(selection, from, to) &&
  selection.ranges.some(range => range.empty && range.head >= from && range.head <= to)

/**
 * Wants at least one character in the address, so an image with an empty one stays text.
 */
const showsPicture = /^<img\b[^>]*\b(?:src|data-qz-source)="[^"]/

/** Pictures, wherever they stand in the text. One on lines of its own stays below its source while the caret is there. */
export const imageBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "image" && type !== "multiline_image") return false
  const source = state.sliceDoc(from, to)
  if (!hasLinkDestination(source)) return true
  // The question about the caret comes first so that it is recorded in any case. Were it skipped,
  // a later move of the caret wouldn't be known to matter here.
  const isEdited = pass.asks(holdsCaret, from, to) || pass.showsSource(block)
  const html = renderCacheOf(editor, editor.visualDocument(state)).inlineHtml(source)
  // HTML that begins with a link can't pass the next test, so a linked picture never gets both
  // widgets.
  if (html.startsWith("<a ")) list.replace({from, to, widget: new InlineHtmlWidget(editor, html, to - from)})
  if (!showsPicture.test(html)) return true
  const isWhole = state.doc.lineAt(from).from === from && state.doc.lineAt(to).to === to
  const widget = new ImageWidget(editor, source, html, isWhole || standsAlone(state, from, to), isEdited)
  if (!isEdited) list.replace({from, to, widget}, type === "multiline_image" && isWhole)
  else if (isWhole) list.widget(to, widget, 1, {block: true})
  return true
}

class ImageWidget extends BlockWidget implements Picture {
  readonly isReadOnly = this.editor.isReadOnly()
  /**
   * Captions show unless the preference is explicitly false; an unset one counts as yes.
   */
  readonly showsCaption = this.isAlone && this.editor.preferences.showImageCaptions !== false
  readonly locale = this.editor.preferences.locale

  constructor(
    editor: EditorContext,
    readonly source: string,
    readonly html: string,
    readonly isAlone: boolean,
    readonly isPreview: boolean,
  ) {
    super(editor)
  }

  get sourceLength() {
    return this.source.length
  }

  get measurementKey() {
    return `image:${Number(this.isAlone)}:${this.source}`
  }

  protected get guessedHeight() {
    return this.isAlone ? 280 : 28
  }

  override shows(source: string) {
    return source === this.source
  }

  override eq(other: ImageWidget) {
    return (
      ["html", "source", "isAlone", "isPreview", "isReadOnly", "showsCaption", "locale"] as const
    ).every(field => other[field] === this[field])
  }

  /** The line beside it is the text's. */
  override ignoreEvent(event: Event) {
    return super.ignoreEvent(event) && !isBesidePicture(event.target as Element)
  }

  protected bringToLife(view: EditorView) {
    return new ImageBlock(view, this)
  }
}
