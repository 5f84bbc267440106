import {type CSSResultOrNative, LitElement} from "lit"

/** An element that also works in another document than the one that its module was loaded in, such as a second window. */
export class PageElement extends LitElement {
  protected override createRenderRoot(): HTMLElement | DocumentFragment {
    if (this.ownerDocument === document) return super.createRenderRoot()
    const {elementStyles, shadowRootOptions} = this.constructor as typeof LitElement
    const root = this.shadowRoot ?? this.attachShadow(shadowRootOptions)
    // Shared stylesheets belong to one document.
    const style = this.ownerDocument.createElement("style")
    style.textContent = elementStyles.map(cssText).join("\n")
    root.append(style)
    this.renderOptions.renderBefore = style
    return root
  }

  /** Sends an event that also leaves the elements around this one. */
  protected send(type: string, detail?: unknown) {
    this.dispatchEvent(new CustomEvent(type, {detail, bubbles: true, composed: true}))
  }
}

const cssText = (sheet: CSSResultOrNative) =>
  "cssText" in sheet ? sheet.cssText : Array.from(sheet.cssRules, rule => rule.cssText).join("\n")

/** Registers an element unless the page has one of that name. */
export function define(tag: string, element: CustomElementConstructor) {
  if (!customElements.get(tag)) customElements.define(tag, element)
}
