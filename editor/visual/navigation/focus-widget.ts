import type {EditorView} from "@codemirror/view"
import {focusQuietly} from "./caret"
import {scrollRectIntoView} from "./scroll-into-view"

/** Gives the element of a widget the focus, and brings as much of it into view as a caret would take. */
export function focusWidget(view: EditorView, element: HTMLElement, fromBelow: boolean): true {
  focusQuietly(element)
  scrollRectIntoView(element, () => {
    const {left, top, bottom, height} = element.getBoundingClientRect()
    const shown = Math.min(height, view.defaultLineHeight)
    return new DOMRect(left, fromBelow ? bottom - shown : top, 0, shown)
  })
  return true
}
