/*
 * Keeps a rendered picture on the page together with its caption, tools, edit dialog and enlarged
 * view. The constructor renders the HTML and finds the image in it, and the other methods read
 * title, description and size from that element. Edits don't touch the element: they replace the
 * Markdown in the document, and the result comes back as a new widget. A widget with the same HTML
 * is taken over by update, which keeps the loaded image. The dialog and the viewer can outlive a
 * single update, so destroy closes them.
 */
import type {EditorView} from "@codemirror/view"
import {markdownImage} from "../../markdown/inline-link"
import {showRenderedText} from "../../references"
import {isComposing} from "../../syntax"
import {openEditDialog} from "../dialogs/edit-dialog"
import {focusQuietly, selectAndFocus} from "../navigation/caret"
import type {ViewerOverlay} from "../viewers/overlay"
import {RenderedBlock, type RenderedWidget} from "./rendered-block"
import {CODE_TOOL_ICONS as icons} from "./tool-icons"

export interface Picture extends RenderedWidget {
  readonly source: string
  readonly html: string
  /** Whether it has its lines for itself. */
  readonly isAlone: boolean
  readonly showsCaption: boolean
  readonly locale: string | undefined
}

/** A picture with its tools. */
export class ImageBlock extends RenderedBlock<Picture> {
  private readonly stopLoading: () => void
  private readonly image: HTMLImageElement
  private readonly caption = document.createElement("span")
  /**
   * Set while the dialog is open, which also keeps a second one from opening.
   */
  private closeDialog?: () => void
  private viewer?: ViewerOverlay

  constructor(view: EditorView, widget: Picture) {
    super(view, widget)
    this.dom.className = "qz-image"
    this.dom.classList.toggle("qz-image-block", widget.isAlone)
    this.stopLoading = showRenderedText(widget.editor, this.body, widget.html)
    // An image is sure to be there for the widgets of imageBlock, which makes them only for HTML
    // that begins with an image tag.
    this.image = this.body.querySelector("img")!
    this.block.ariaLabel = [this.texts.images.image, this.image.alt].filter(Boolean).join(": ")
    this.caption.className = "qz-image-caption"
    this.caption.addEventListener("click", () => this.edit())
    this.showCaption()
    this.block.addEventListener("keydown", event => this.onKey(event), true)
    // Neither load nor pointerenter bubbles. Listening in the capture phase lets the block hear
    // them from the image inside.
    for (const approach of ["pointerenter", "focusin", "load"])
      this.block.addEventListener(approach, () => this.placeTools(), true)
  }

  /** In the picture, where there is room. */
  private placeTools() {
    const {offsetWidth, offsetHeight} = this.image
    // Both measures have to be met: 300 by 60 is too low, 240 by 80 just fits. Before the image
    // has loaded it may have no size yet, hence the check on load.
    this.block.classList.toggle("qz-roomy", offsetWidth >= 240 && offsetHeight >= 80)
  }

  /** Before the keys that all blocks have. */
  private onKey(event: KeyboardEvent) {
    // Keys pressed in the tools or elsewhere inside the block have another target and are left
    // alone.
    const isPlain = !event.isComposing && !isComposing(this.view.state) && event.target === this.block
    if (!isPlain || event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return
    // In a read-only editor Enter falls through to the last branch, so the event goes on to the
    // other key handlers.
    if (event.key === "Enter" && !this.widget.isReadOnly) this.edit()
    else if (event.key === "Escape") selectAndFocus(this.view, this.range.to)
    else return
    event.preventDefault()
    // The keys that all blocks share are bound to the same element, so stopping the way upwards
    // alone wouldn't keep them from acting too.
    event.stopImmediatePropagation()
  }

  private showCaption() {
    const {title} = this.image
    if (title && this.widget.showsCaption) {
      this.caption.textContent = title
      this.caption.title = this.texts.images.editCaption
      this.body.append(this.caption)
    } else this.caption.remove()
  }

  protected get tools() {
    const {blockTools: texts, images} = this.texts
    const copied = {done: texts.copied}
    const edit = {action: "image-edit", icon: icons.edit, title: images.edit, run: () => this.edit()}
    const remove = {
      action: "image-delete",
      icon: icons.remove,
      title: images.remove,
      run: () => this.remove(),
    }
    // A read-only editor loses the tools that change the text; copying and viewing stay.
    return [
      ...(this.widget.isReadOnly ? [] : [edit]),
      {
        action: "image-copy",
        icon: icons.copyImage,
        title: texts.copyImage,
        copy: () => this.copyImage(),
        ...copied,
      },
      {
        action: "image-copy-markdown",
        icon: icons.copy,
        title: images.copyMarkdown,
        copy: () => navigator.clipboard.writeText(this.widget.source),
        ...copied,
      },
      ...(this.widget.isReadOnly ? [] : [remove]),
      {action: "image-view", icon: icons.view, title: images.view, run: () => this.enlarge()},
    ]
  }

  private async copyImage() {
    const {copyRenderedImage} = await import("../pictures/rendered-image")
    await copyRenderedImage(this.body, this.widget.locale)
  }

  private async enlarge() {
    const {openLightbox} = await import("../viewers")
    // Read after the import, so that it is the address in use by then. It is empty while the
    // browser has chosen none, and then nothing opens.
    const {currentSrc: src, alt} = this.image
    if (!src) return
    this.viewer?.close()
    this.viewer = openLightbox({
      src,
      caption: alt,
      locale: this.widget.locale,
      onClose: () => focusQuietly(this.block),
    })
  }

  private edit() {
    const {widget, texts} = this
    const {editor, source, locale} = widget
    // The check for read-only is needed here too, as a click on the caption comes this way without
    // passing the tools.
    if (widget.isReadOnly || this.closeDialog) return
    const address = editor.parser.imageSource(source, editor.currentVisualDocument()?.references) ?? ""
    const {alt, title} = this.image
    this.closeDialog = openEditDialog({
      page: this.dom.ownerDocument,
      title: texts.images.edit,
      locale,
      fields: [
        {name: "alt", label: texts.images.description, value: alt},
        {name: "address", label: texts.images.path, value: address, required: true},
        {name: "title", label: texts.images.title, value: title},
      ],
      save: values => {
        // Returning nothing means there is no complaint; a returned text is the message for the
        // user. Unchanged values leave the document as it is.
        if (values.alt === alt && values.address === address && values.title === title) return
        if (!values.address.trim()) return texts.images.pathMissing
        // Looked up on saving and not on opening, because text above the picture may have changed
        // in the meantime.
        const {from, to} = this.range
        // The source from when the dialog opened goes along for comparison. If the replacement is
        // refused, or the block has left the page, the user is told that the picture has changed.
        const isDone = this.dom.isConnected && editor.replaceRange(from, to, markdownImage(values), source)
        return isDone ? undefined : texts.images.changed
      },
      onClose: () => {
        this.closeDialog = undefined
        if (this.dom.isConnected) focusQuietly(this.block)
        else this.view.focus()
      },
    })
  }

  override update(widget: Picture) {
    // Both values are applied in the constructor alone, so a change of either needs a new block.
    if (widget.html !== this.widget.html || widget.isAlone !== this.widget.isAlone) return false
    // When its source closes, it moves into the line. The browser takes the focus from what moves.
    const isLeft = this.widget.isPreview && !widget.isPreview && this.block.matches(":focus-within")
    if (isLeft) queueMicrotask(() => focusQuietly(this.block))
    super.update(widget)
    this.showCaption()
    return true
  }

  /** Pictures that are scrolled back into view are there at once. */
  rest() {
    const {naturalWidth, naturalHeight} = this.image
    // An image of 800 by 600 gives 1,920,000. One that hasn't loaded gives 0, which becomes
    // undefined.
    return naturalWidth * naturalHeight * 4 || undefined
  }

  override destroy() {
    this.stopLoading()
    this.closeLater(this.closeDialog)
    this.closeLater(this.viewer?.close)
  }
}
