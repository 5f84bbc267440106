/*
 * Draws a horizontal rule as one element; a plain primary press on it selects the whole source it
 * stands for.
 */
import {type EditorView, WidgetType} from "@codemirror/view"
import {claim, selectFromWidget} from "./pointer"

/** A horizontal rule that stands for `length` characters of source. */
export class RuleWidget extends WidgetType {
  constructor(
    readonly length: number,
    readonly selected: boolean,
    readonly label: string,
  ) {
    super()
  }

  override eq(other: RuleWidget) {
    // `length` counts too: the press handler belongs to the widget that drew the element, so a
    // reused element would select the old length.
    return other.length === this.length && other.selected === this.selected && other.label === this.label
  }

  toDOM(view: EditorView) {
    const rule = document.createElement("span")
    rule.className = this.selected ? "qz-hr qz-rule-selected" : "qz-hr"
    rule.setAttribute("role", "separator")
    rule.setAttribute("aria-label", this.label)
    rule.addEventListener("pointerdown", event => {
      if (event.button !== 0 || event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return
      claim(event)
      const from = view.posAtDOM(rule)
      selectFromWidget(view, from, from + this.length)
    })
    rule.addEventListener("mousedown", event => {
      // Also covers presses with Ctrl, Meta or Alt, which the handler above lets pass; Shift keeps
      // the browser's own handling.
      if (event.button === 0 && !event.shiftKey) event.preventDefault()
    })
    return rule
  }

  override ignoreEvent() {
    return true
  }
}
