/*
 * Draws the button beside a folded heading, which unfolds the section below it. The element may
 * outlive changes of the text, since widgets of one locale count as equal and are reused.
 */
import {type EditorView, WidgetType} from "@codemirror/view"
import chevron from "lucide-static/icons/chevron-right.svg?raw"
import {editorTexts} from "../../texts"
import {unfold} from "./unfold"

/** Stands beside a heading whose section is folded, and shows it again. */
export class CollapsedHeadingControl extends WidgetType {
  constructor(readonly locale: string | undefined) {
    super()
  }

  override eq({locale}: CollapsedHeadingControl) {
    return locale === this.locale
  }

  toDOM(view: EditorView) {
    const control = document.createElement("span")
    control.className = "qz-collapsed-heading-control"
    control.dataset.qzEditorUi = "heading-fold"
    control.contentEditable = "false"
    const button = document.createElement("button")
    button.type = "button"
    button.tabIndex = -1
    button.className = "qz-heading-fold-toggle"
    button.innerHTML = chevron
    button.title = editorTexts(this.locale).blockActions.expand
    button.setAttribute("aria-label", button.title)
    button.setAttribute("aria-expanded", "false")
    // The editor keeps its focus and selection.
    button.addEventListener("mousedown", event => event.preventDefault())
    // The position is looked up on each click, as a kept one would grow old. For "# One" at the
    // start, the line ends at 5 and the fold begins at 6, past the line break.
    button.addEventListener("click", () => unfold(view, view.state.doc.lineAt(view.posAtDOM(control)).to + 1))
    control.append(button)
    return control
  }

  override ignoreEvent() {
    return true
  }
}
