/** Shows what an input method composes on an element that shows no text, below it, where the word is to come. */
export class ComposedSpelling {
  private readonly dom: HTMLElement

  constructor(private readonly element: HTMLElement) {
    this.dom = element.ownerDocument.createElement("div")
    this.dom.className = "qz-composed-spelling"
    this.dom.ariaHidden = "true"
  }

  /** Answers where it stands: the method's own window is to be beside it. */
  show(text: string): DOMRect {
    const {dom, element} = this
    if (!dom.isConnected) {
      const {font, colorScheme} = getComputedStyle(element)
      const {left, bottom} = element.getBoundingClientRect()
      dom.style.cssText = `position: fixed; z-index: 10060; left: ${left}px; pointer-events: none; white-space: pre;
        padding: 2px 8px; border: 1px solid color-mix(in srgb, CanvasText 25%, Canvas); border-radius: 6px;
        background: Canvas; color: CanvasText; color-scheme: ${colorScheme}; font: ${font}`
      element.ownerDocument.body.append(dom)
      dom.textContent = text
      // A block may reach further down than the window.
      dom.style.top = `${Math.max(0, Math.min(bottom + 4, innerHeight - dom.offsetHeight))}px`
    }
    dom.textContent = text
    return dom.getBoundingClientRect()
  }

  hide() {
    this.dom.remove()
  }
}
