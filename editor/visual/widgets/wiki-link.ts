import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {type WikiLink, wikiHref} from "../../markdown"
import type {Reference} from "../../options"
import {linkStatusAttributes, referenceAttributes} from "../../references"
import {claim, selectFromWidget, widgetIgnoresEvent} from "./pointer"

/** A wiki link that shows its label. */
export class WikiLinkWidget extends WidgetType {
  /**
   * Copied at construction: once the editor's count has moved on, a new widget differs from the
   * old one and gets a new element.
   */
  private readonly generation: number
  private readonly attributes: Record<string, string>

  constructor(
    private readonly editor: EditorContext,
    private readonly link: WikiLink,
  ) {
    super()
    this.generation = editor.visualGeneration
    const reference: Reference = {target: link.path, syntax: "wiki"}
    this.attributes = {
      title: link.path,
      ...referenceAttributes(reference),
      ...linkStatusAttributes(editor, reference),
    }
  }

  override eq(other: WikiLinkWidget) {
    return (
      other.editor === this.editor &&
      other.link.raw === this.link.raw &&
      other.generation === this.generation &&
      JSON.stringify(other.attributes) === JSON.stringify(this.attributes)
    )
  }

  /** What the link leads to is found out while it shows already, maybe under the pointer. */
  override updateDOM(element: HTMLElement, _view: EditorView, from: WikiLinkWidget) {
    // Just attributes are patched below, so another source text, which may change label and
    // address, needs a new element.
    if (from.link.raw !== this.link.raw || from.generation !== this.generation) return false
    for (const [name, value] of Object.entries(this.attributes)) element.setAttribute(name, value)
    return true
  }

  toDOM(view: EditorView) {
    const {path, label} = this.link
    const element = document.createElement("a")
    element.className = "qz-wiki-link"
    for (const [name, value] of Object.entries(this.attributes)) element.setAttribute(name, value)
    element.href = wikiHref(path)
    element.textContent = label
    element.addEventListener("mousedown", event => {
      if (event.button !== 0) return
      // The click that follows opens the link.
      if (event.ctrlKey || event.metaKey) return claim(event)
      if (this.editor.isReadOnly()) return
      claim(event)
      // The position skips the two opening brackets: for a link that starts at 10 it is 12.
      selectFromWidget(view, view.posAtDOM(element) + "[[".length)
    })
    return element
  }

  override ignoreEvent(event: Event) {
    return widgetIgnoresEvent(event)
  }
}
