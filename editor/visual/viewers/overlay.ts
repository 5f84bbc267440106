/*
 * Puts a modal dialog over the page and lets the caller fill its stage. The stage is in the page
 * before mount runs, so content can measure itself there. Keys go first to the content, and the
 * overlay acts only on what that leaves alone. The overlay takes the focus at the end; giving it
 * back is left to the caller's onClose.
 */
import {cycleFocus} from "../../keyboard"
import {editorTexts} from "../../texts"

/** What an overlay shows. */
interface ViewerContent {
  /** Gets the keys pressed in the overlay before it does. */
  keydown?(event: KeyboardEvent): void
  destroy(): void
}

interface ViewerOverlayOptions {
  ownerDocument?: Document
  label?: string
  caption?: string
  locale?: string
  onClose?(): void
  mount(stage: HTMLElement): ViewerContent
}

export interface ViewerOverlay {
  overlay: HTMLElement
  close: () => void
}

/** Shows something enlarged over the whole page, until Escape or its close button. */
export function openViewerOverlay(options: ViewerOverlayOptions): ViewerOverlay {
  const {ownerDocument = document, locale, onClose, mount} = options
  const texts = editorTexts(locale).viewer
  const {label = texts.image, caption = ""} = options
  const create = <Tag extends "div" | "button">(tag: Tag, className: string) => {
    const element = ownerDocument.createElement(tag)
    element.className = className
    return element
  }

  const overlay = create("div", "qz-image-viewer")
  overlay.dataset.qzEditorUi = "true"
  overlay.setAttribute("role", "dialog")
  overlay.setAttribute("aria-modal", "true")
  overlay.setAttribute("aria-label", label)
  // Lets a script focus the dialog without making it a stop for Tab.
  overlay.tabIndex = -1
  const stage = create("div", "qz-image-viewer-stage")
  const captionElement = create("div", "qz-image-viewer-caption")
  captionElement.textContent = caption
  const closeButton = create("button", "qz-image-viewer-close")
  closeButton.type = "button"
  closeButton.textContent = "×"
  closeButton.title = texts.close
  closeButton.setAttribute("aria-label", texts.close)
  overlay.append(stage, captionElement, closeButton)
  ownerDocument.body.append(overlay)

  const content = mount(stage)
  let closed = false
  const close = () => {
    // The button, Escape and the caller can all close; destroy and onClose still run just once.
    if (closed) return
    closed = true
    content.destroy()
    overlay.remove()
    onClose?.()
  }
  closeButton.addEventListener("click", close)
  overlay.addEventListener("keydown", event => {
    content.keydown?.(event)
    // A prevented event was handled by the content. The code 229 marks a key that an input method
    // is processing, so an Escape meant for it doesn't close the overlay.
    if (event.defaultPrevented || event.isComposing || event.keyCode === 229) return
    if (event.key === "Escape") close()
    else if (event.key === "Tab") cycleFocus(overlay, event.shiftKey)
    else return
    // Reached only for Escape and Tab; other keys keep their default action.
    event.preventDefault()
    event.stopPropagation()
  })
  overlay.focus()
  return {overlay, close}
}
