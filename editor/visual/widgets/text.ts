import {type EditorView, WidgetType} from "@codemirror/view"
import {lineContentStart} from "../../syntax"
import {claim, selectFromWidget} from "./pointer"

/** A sign that stands for Markdown, such as the character of a character reference. */
export class TextWidget extends WidgetType {
  constructor(
    readonly text: string,
    readonly className = "",
  ) {
    super()
  }

  override eq(other: TextWidget) {
    return other.text === this.text && other.className === this.className
  }

  toDOM(_view: EditorView): HTMLElement {
    const element = document.createElement("span")
    if (this.className) element.className = this.className
    element.textContent = this.text
    return element
  }
}

/** The bullet or number of a list item. A click puts the caret at the start of the item's text. */
export class ListMarkWidget extends TextWidget {
  override toDOM(view: EditorView) {
    const element = super.toDOM(view)
    if (element.classList.contains("qz-list-bullet")) {
      // The stylesheet draws the bullet; the glyph stays for copying and screen readers.
      const glyph = document.createElement("span")
      glyph.append(...element.childNodes)
      element.append(glyph)
    }
    element.addEventListener("pointerdown", event => {
      claim(event)
      const position = view.posAtDOM(element)
      selectFromWidget(view, lineContentStart(view.state, position)?.to ?? position)
    })
    return element
  }
}
